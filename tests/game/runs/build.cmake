target_compile_definitions(${program} PRIVATE SANITIZED=$<BOOL:${SANITIZE}>)
