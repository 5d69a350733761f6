export { desktopStudioHost } from './studio-host.ts'
export { guardWorkspaceFrameNavigation, registerWorkspaceProtocol } from './studio-scheme.ts'
