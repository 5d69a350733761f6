// On macOS the author can drive the founder's own app in the simulator, through a tool server that its tool starts.

export const SIMULATOR_TOOLS = [
  'session_show_defaults',
  'session_set_defaults',
  'list_sims',
  'boot_sim',
  'open_sim',
  'snapshot_ui',
  'wait_for_ui',
  'screenshot',
  'tap',
  'swipe',
  'type_text',
  'button',
]

export const simulatorServer = () => ({
  command: 'npx',
  args: ['-y', 'mobilebuildmcp@2.7.1', 'mcp'],
  env: {
    PATH: ['/opt/homebrew/bin', '/usr/local/bin', process.env.PATH].filter(Boolean).join(':'),
    MOBILEBUILDMCP_ENABLED_WORKFLOWS: 'simulator-management,ui-automation',
    MOBILEBUILDMCP_SENTRY_DISABLED: 'true',
  },
})
