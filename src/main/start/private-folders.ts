import path from 'node:path'

/** Where this application keeps its data, and the server that was started with it. */
export const privateFoldersOf = (userData: string, { QUORVANE_SERVER_KEY: key }: NodeJS.ProcessEnv) => [
  userData,
  ...(key ? [path.dirname(key)] : []),
]
