@node "%~dp0brisel" %*
