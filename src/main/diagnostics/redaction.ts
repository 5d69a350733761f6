import { DEEPSEEK_KEY_PREFIX } from '../build-settings.ts'

const REDACTED = '[redacted]'
const WORD = '[A-Za-z0-9_-]'

// `token=…`, `access_token: …`, `"apiKey": "…"`: the name and the separator stay, the value goes, whole when quoted.
const NAMED_SECRET =
  /((?:bearer|token|secret|password|api[_-]?key)(?:\\?["'])?[ \t]*[:=][ \t]*)("(?:\\.|[^"\\\n])*"|'(?:\\.|[^'\\\n])*'|\S+)/gi

const SECRET_SHAPE = new RegExp(
  `\\b(?:${[
    `${DEEPSEEK_KEY_PREFIX}${WORD}{8,}`,
    `eyJ${WORD}{10,}\\.${WORD}{10,}\\.${WORD}{10,}`,
    '[0-9a-fA-F]{32,}',
    `${WORD}{40,}`,
  ].join('|')})\\b`,
  'g',
)

/** Takes the founder's home folder and whatever looks like a secret out of a text that leaves this device. */
export function redact(text: string, homeDir: string): string {
  const homeless = homeDir ? text.replaceAll(homeDir, '~') : text
  return homeless.replace(NAMED_SECRET, `$1${REDACTED}`).replace(SECRET_SHAPE, REDACTED)
}
