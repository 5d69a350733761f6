/** What a folder is called in a list: the last part of its path, on any system. */
export const folderName = (path: string) => path.split(/[/\\]/).filter(Boolean).at(-1) ?? path
