export { InitiativeSelect } from './board/InitiativeSelect.tsx'
export { WorkspaceSetupPanel } from './closing/WorkspaceSetupPanel.tsx'
