/** Its own install script fetches the program, and npm 12 runs none that isn't named. */
export const INSTALL_CLAUDE_CODE =
  'npm install -g @anthropic-ai/claude-code --allow-scripts=@anthropic-ai/claude-code'

/** Where a founder types commands. Windows' PowerShell refuses `npm`, and what that installed, until scripts are allowed. */
export const terminalOf = (platform?: string) => (platform === 'win32' ? 'the Command Prompt' : 'a terminal')
