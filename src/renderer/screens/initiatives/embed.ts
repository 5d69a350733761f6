export { WorkspaceSetupPanel } from './closing/WorkspaceSetupPanel.tsx'
