// The only packages a screen may import. They come from the application's own installation, never from the project.
import { realpathSync } from 'node:fs'
import { createRequire } from 'node:module'
import path from 'node:path'

export const TRUSTED_PACKAGES = ['react', 'react-dom', 'scheduler', 'lucide-react'] as const

const application = createRequire(import.meta.url)

/** Package name to the real folder of its manifest. */
export const trustedPackageRoots = (): Map<string, string> =>
  new Map(
    TRUSTED_PACKAGES.map(name => [
      name,
      path.dirname(realpathSync(application.resolve(`${name}/package.json`))),
    ]),
  )

export const resolveFromApplication = (specifier: string) => realpathSync(application.resolve(specifier))
