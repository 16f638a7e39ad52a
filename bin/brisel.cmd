@for %%I in (node.exe) do @"%%~$PATH:I" "%~dp0brisel" %*
