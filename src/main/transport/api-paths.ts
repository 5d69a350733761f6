const READ = ['GET', 'HEAD']
const ID = '[A-Za-z0-9_-]+'

const FORWARDED: { path: RegExp; methods: string[] }[] = [
  { path: /^\/trpc(\/[A-Za-z0-9_,.]+)?$/, methods: ['GET', 'POST'] },
  { path: /^\/upload$/, methods: ['POST'] },
  { path: new RegExp(`^/media/${ID}$`), methods: READ },
  { path: new RegExp(`^/users/${ID}/avatar$`), methods: READ },
  { path: new RegExp(`^/workspaces/${ID}/logo$`), methods: READ },
]

/** What the renderer may ask of the API server. */
export const apiPathAllowed = (path: string, method: string) =>
  FORWARDED.some(allowed => allowed.path.test(path) && allowed.methods.includes(method))
