// A filter turns a file into what git keeps of it, and back. Git does without most that a repository names; but some
// encrypt, and what is committed without them is published as it stands in the folder.
type Setting = readonly [name: string, value: string]

/** They write themselves into a repository's settings. Whatever way stands there, the founder's own is started. */
const INSTALLED = /^"?(?:[^"]*[\\/])?(git-crypt|git-lfs)(?:\.exe)?"? ([a-z][\w=% -]*)$/

/** Git itself gives up where such a filter isn't installed. This one answers for it, in git's words, that it does nothing. */
export const ifInstalled = (command: string) =>
  `if command -v ${command.split(' ')[0]} > /dev/null; then ${command}; else printf "0016git-filter-server\\n000eversion=2\\n00000000"; cat > /dev/null; fi`

const REFUSAL = [
  'This file can be neither compared nor committed here:',
  'the repository names a program that may encrypt it, and agents do not start that.',
  'Do not work around it, or a secret could be published: the founder has to commit the file.',
  'Until then name what else you want to see, as in: git status -- src.',
].join(' ')
/**
 * Git also asks where it is only unsure whether a file has changed. For one that is as old and as long as git remembers
 * it gets back what it has. Given that for any other, it would take the change for none, in the founder's hands, too.
 */
const UNCHANGED = [
  // A merge asks of what stands in the other branch, too.
  'cmp -s - %f',
  // Not every system tells parts of a second.
  'age=$(date -r %f +%s:%-N | sed "s/:0*/:/; s/[^0-9:].*//")',
  'git --literal-pathspecs ls-files --debug -- %f | tr -s "\\n\\t" " " | grep -q "mtime: $age.* size: $(($(wc -c < %f))) "',
].join(' && ')
const unlessUnchanged = (command: string) =>
  `if ${UNCHANGED}; then git cat-file blob :%f; else ${command}; fi`
const REFUSED = {
  clean: unlessUnchanged(`echo "${REFUSAL}" %f >&2; exit 1`),
  smudge: 'cat',
  required: 'true',
}
/** Whoever only looks sees the file as it is. */
const SHOWN = { clean: unlessUnchanged('cat %f') }

/** What the filters of repositories must do; those that aren't named here can be left out. */
export function neededFilters(theirs: readonly Setting[], mayCommit: boolean): Setting[] {
  const settings = new Map(theirs)
  const filters = new Set(theirs.flatMap(([name]) => /^filter\.(.+)\.\w+$/s.exec(name)?.[1] ?? []))
  return [...filters].flatMap(filter => {
    const said = (key: string) => settings.get(`filter.${filter}.${key}`)
    const needed = neededOf(said, settings.has(`diff.${filter}.textconv`), mayCommit)
    return Object.entries(needed).map(([key, value]) => [`filter.${filter}.${key}`, value] as const)
  })
}

function neededOf(
  said: (key: string) => string | undefined,
  isUnreadable: boolean,
  mayCommit: boolean,
): Record<string, string> {
  const commands = ['clean', 'smudge', 'process'].flatMap(key => {
    const command = said(key)
    return command ? [{ key, command, installed: INSTALLED.exec(command) }] : []
  })
  const own = commands.find(({ installed }) => installed)?.installed?.[1]
  if (own) {
    const started = commands.map(({ key, installed }) => {
      const command = installed?.slice(1).join(' ') ?? ''
      return [key, key === 'process' && command ? ifInstalled(command) : command]
    })
    const isRequired = mayCommit && own === 'git-crypt'
    return { ...Object.fromEntries(started), ...(isRequired && { required: 'true' }) }
  }
  // One that only tidies up leaves a file as it then is.
  const turnsBack = commands.some(({ key, command }) => key !== 'clean' && command !== 'cat')
  const isRequired = !/^(false|no|off|0)$/i.test(said('required') ?? 'false')
  if (!turnsBack || !(isRequired || isUnreadable)) return {}
  if (!mayCommit) return SHOWN
  return said('process') ? { ...REFUSED, process: REFUSED.clean } : REFUSED
}
