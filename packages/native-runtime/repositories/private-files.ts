// Files that hold secrets, or that a founder would not expect a tool to hand out.
const PRIVATE_FOLDERS = new Set(['.git', '.ssh', '.gnupg', '.aws', '.azure', '.gcloud', '.kube', '.docker'])

const PRIVATE_FILES = [
  // Examples of an environment file are there to be read.
  /^\.env(?!.*\.(example|sample|template|dist)$)/,
  /^\.(npmrc|yarnrc\.yml|netrc|pgpass|pypirc|htpasswd|git-credentials)$/,
  /^id_(rsa|dsa|ecdsa|ed25519)/,
  /\.(pem|key|p8|p12|pfx|jks|keystore|kdbx|tfstate|tfvars)$/,
  // Quorvane's own, should its data lie in there.
  /^(server-key|desktop-auth\.bin)$/,
  /^(secrets?|credentials?|service-?account.*)(\.(json|ya?ml|toml|ini|env|txt|properties|xml))?$/,
]

/** Whether a path below a repository (with "/") leads to such a file. */
export function isPrivate(file: string) {
  const parts = file.toLowerCase().split('/')
  const name = parts.at(-1) ?? ''
  return parts.some(part => PRIVATE_FOLDERS.has(part)) || PRIVATE_FILES.some(pattern => pattern.test(name))
}
