export { LibraryPane } from './LibraryPane.tsx'
export { useLibraryEditor } from './library-editor.ts'
