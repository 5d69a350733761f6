export { configureCodebaseStorage, type GetCodebaseStore } from './codebase-storage.ts'
export { registerCompanyIpc } from './company-channels.ts'
