export { provenConnector, provesItself } from './client.ts'
export { dataFolder, keyFile } from './key.ts'
