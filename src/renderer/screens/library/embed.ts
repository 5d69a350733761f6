export { LibraryPane } from './LibraryPane.tsx'
export { useCompanyLibrary } from './library.data.ts'
export { useLibraryEditor } from './library-editor.ts'
