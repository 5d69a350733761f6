/** A folder lies on one of the founder's devices, which may write its paths in another way than this machine. */
export const isWholePath = (folder: string) => /^(?:\/|[a-z]:[\\/]|\\\\)/i.test(folder)
