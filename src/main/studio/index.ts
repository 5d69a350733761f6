export { desktopStudioHost } from './studio-host.ts'
export {
  guardWorkspaceFrameNavigation,
  registerWorkspaceProtocol,
  WORKSPACE_PROTOCOL_REGISTRATION,
} from './studio-scheme.ts'
