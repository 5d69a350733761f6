// Why a turn failed, from the studio's own record of it: what a founder can act on, without places in built code.
import { plainSystemFailure } from './system-failure.ts'

const MOST_REASONS = 3

/** A count of what the other lines say, and the way that an error took through the screen's code. */
const SAYS_NOTHING =
  /^\s+at |\d+ console\/load errors; \d+ blocked assets$|Failed to load resource: net::ERR_BLOCKED|^\s*$/

const ON_THE_WEB = 'is on the web, and a design works from its own files alone'

const PLAINER: [RegExp, string][] = [
  [/^(?:(?:Screen discovery|Workspace preview|Workspace bundle) failed: )+/, ''],
  [/^Native Studio author/, 'The designer'],
  [
    /^Workspace loop (?:received invalid usage|cost overflow)$/,
    'The designer reported usage that can’t be right.',
  ],
  [/\bconsole error: (?:Uncaught |Load failed: )?/, ''],
  [
    /(^|: )[^:]*?'?(https?:\/\/[^\s']+?)'?:? .*(?:own files alone|Content Security Policy).*$/s,
    `$1$2 ${ON_THE_WEB}`,
  ],
  [/blocked \w+ asset (https?:\/\/\S+)\.$/, `$1 ${ON_THE_WEB}`],
  [/blocked \w+ asset .*<.*>\.$/, 'it asks for something that is not among the design’s own files'],
  [/blocked \w+ asset (.+)\.$/, 'the file $1 is missing'],
  [/^(?:\S*\/)?([^/\s:]+):(\d+):\d+ (?:\[[a-z-]+\] )?/, '$1, line $2: '],
  // The conversation calls every such path "the page design", which doesn't say what is missing.
  [/(?<=^|[\s([{])(?:\.\/)?screens\/(?:[^\s/]+\/)*/g, ''],
  // What the design checks measured.
  [
    /\[text-contrast\] \S+( ".*")?: .*?([\d.]+:1) .*needs ([\d.]+:1)$/,
    'the text$1 is hard to read: its contrast is $2 and should be $3',
  ],
  [/\[hit-target\] \S+( ".*")?: (\d+x\d+px).*/, 'the control$1 is too small to press: $2'],
  [/\[horizontal-overflow\] \S+( ".*")?: .*/, 'the page is wider than its screen$1'],
  [/\[overlapping-text\] \S+( ".*?")?: .*/, 'the text$1 lies over other text'],
  [/\[[a-z-]+\] .*?: /, ''],
]

export function failureReasons(message: string, screens: readonly { id: string; name: string }[]): string[] {
  const names = new Map(screens.map(({ id, name }) => [id, name]))
  const reasons = plainSystemFailure(message)
    .split('\n')
    .filter(line => !SAYS_NOTHING.test(line))
    .map(line => line.replace(/^([\w-]+)(?=: )/, id => names.get(id) ?? id))
    .map(line => PLAINER.reduce((text, [pattern, plain]) => text.replace(pattern, plain), line))
  const isToldWithPlace = (reason: string) => reasons.some(other => other.endsWith(`: ${reason}`))
  const distinct = [...new Set(reasons)].filter(reason => !isToldWithPlace(reason))
  const more = distinct.length - MOST_REASONS
  return more > 0 ? [...distinct.slice(0, MOST_REASONS), `And ${more} more.`] : distinct
}
