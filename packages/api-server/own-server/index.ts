export { provenConnector, provesItself } from './client.ts'
export { dataFolder, keyFile } from './key.ts'
export { leaveSnap } from './snap-terminal.ts'
