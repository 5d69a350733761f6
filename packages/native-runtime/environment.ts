// What an agent tool sees of this machine: enough to work, and nothing that an agent could carry away.
import os from 'node:os'
import path from 'node:path'
import { guarded } from './guard.ts'

export type Environment = Record<string, string | undefined>

const KEPT = new Set(
  [
    'HOME USER LOGNAME SHELL TERM TMPDIR TZ LANG LANGUAGE XDG_CONFIG_HOME XDG_CACHE_HOME XDG_DATA_HOME XDG_STATE_HOME',
    // Where the founder keeps the tools' settings and sign-in.
    'CLAUDE_CONFIG_DIR CODEX_HOME',
    // Without these no request leaves some networks.
    'HTTP_PROXY HTTPS_PROXY ALL_PROXY NO_PROXY SSL_CERT_FILE SSL_CERT_DIR NODE_EXTRA_CA_CERTS',
    'SYSTEMROOT SYSTEMDRIVE WINDIR COMSPEC PATHEXT TEMP TMP USERNAME USERPROFILE HOMEDRIVE HOMEPATH APPDATA',
    'LOCALAPPDATA PROGRAMDATA PROGRAMFILES PROGRAMFILES(X86) PROGRAMW6432 CLAUDE_CODE_GIT_BASH_PATH',
  ].flatMap(names => names.split(' ')),
)

/**
 * An application that starts from a dock knows less than the founder's shell: the tools' usual homes come last. Claude
 * Code's older installer left it where only an alias of the shell finds it.
 */
export function searchPath() {
  const usual =
    process.platform === 'win32'
      ? [path.join(os.homedir(), '.local\\bin')]
      : [path.join(os.homedir(), '.local/bin'), '/opt/homebrew/bin', '/usr/local/bin', '/usr/bin', '/bin']
  const known = (process.env.PATH ?? '').split(path.delimiter).filter(path.isAbsolute)
  const older = path.join(os.homedir(), '.claude/local')
  return [...new Set([...known, ...usual, path.dirname(process.execPath), older])]
}

/** No proxy leads to the servers that we start for the tools on this machine. "*" means all, and only by itself. */
export function pastProxies({ no_proxy, NO_PROXY }: Environment = process.env): Environment {
  const own = no_proxy ?? NO_PROXY
  const direct = own === '*' ? own : [own, '127.0.0.1'].filter(Boolean).join()
  return { NO_PROXY: direct, no_proxy: direct }
}

export const namesProxy = (environment: Environment) =>
  Object.keys(environment).some(name => /^(?:https?|all)_proxy$/i.test(name))

/** The base environment of every agent tool. */
export function safeEnvironment(): Environment {
  const kept = Object.entries(process.env).filter(([name]) => {
    const upper = name.toUpperCase()
    return KEPT.has(upper) || upper.startsWith('LC_')
  })
  return {
    ...Object.fromEntries(kept),
    ...guarded(),
    // Where none is named, Python asks a Mac or Windows for its proxy, and no longer does once it finds these.
    ...(namesProxy(process.env) && pastProxies()),
    PATH: searchPath().join(path.delimiter),
  }
}
