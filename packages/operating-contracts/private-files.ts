// Files of a product that hold secrets, or that a founder would not expect a tool to hand out. Paths are relative to the
// product's folder, with "/".
import ignore, { type Ignore } from 'ignore'

const PRIVATE_FOLDERS = new Set(['.git', '.ssh', '.gnupg', '.aws', '.azure', '.gcloud', '.kube', '.docker'])

const PRIVATE_FILES = [
  // Examples of an environment file are there to be read.
  /^\.env(?!.*\.(example|sample|template|dist)$)/,
  /^\.(npmrc|yarnrc\.yml|netrc|pgpass|pypirc|htpasswd|git-credentials)$/,
  /^id_(rsa|dsa|ecdsa|ed25519)/,
  /\.(pem|key|p8|p12|pfx|jks|keystore|kdbx|tfstate|tfvars)$/,
  // Quorvane's own, should its data lie in there.
  /^(server-key|desktop-auth\.bin)$/,
  /^service-?account/,
  // Where programs keep a sign-in. Design tokens come in numbers.
  /^\.?token\.json$|(^|[-_.])(access|refresh|o?auth|api)[-_.]?tokens?\.json$/,
]

const SECRETS = /(^|\/)\.?(secret|credential)s?(\/|$)/
/** Also "aws-credentials.js", "secrets.local.ts" and "client_secret_1.json". */
const NAMED_SECRETS =
  /(^|[-_.])(secret|credential)s?(\.[\w-]+|_\d[\w.-]*)?\.([cm]?[jt]s|json|ya?ml|toml|ini|env|txt|properties|xml)$/
/** A product may well have a screen about secrets. */
const LOOKS = /\.([jt]sx|vue|svelte|astro|css|scss|sass|less)$/

export function mayHoldSecrets(file: string): boolean {
  const path = file.toLowerCase()
  const parts = path.split('/')
  const name = parts.at(-1) ?? ''
  return (
    parts.some(part => PRIVATE_FOLDERS.has(part)) ||
    [...PRIVATE_FILES, NAMED_SECRETS].some(pattern => pattern.test(name)) ||
    (SECRETS.test(path) && !LOOKS.test(name))
  )
}

const SIGN_IN = /"((access|refresh|id|auth|api)_?token|client_?secret|private_?key)"\s*:\s*"/i

/** "tokens.json" may be a design's or a sign-in's: only its text tells, so that is read for no other name. */
export const keepsSignIn = (file: string, text: () => string): boolean =>
  /token[^/]*\.json$/i.test(file) && SIGN_IN.test(text())

/** Whether the `.gitignore` files on its way name a path; that of a folder ends in "/". `textOf` is asked once for each. */
export function gitIgnoreTest(textOf: (file: string) => string | undefined): (path: string) => boolean {
  const rules = new Map<string, Ignore>()
  const rulesIn = (folder: string) => {
    if (!rules.has(folder))
      rules.set(folder, ignore({ allowRelativePaths: true }).add(textOf(`${folder}.gitignore`) ?? ''))
    return rules.get(folder)!
  }
  return path => {
    let folder = ''
    let isIgnored = false
    // The nearest file has the last word.
    for (const step of path.split(/(?<=\/)/)) {
      const { ignored, unignored } = rulesIn(folder).test(path.slice(folder.length))
      isIgnored = ignored || (isIgnored && !unignored)
      folder += step
    }
    return isIgnored
  }
}
