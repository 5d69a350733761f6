// Linux may keep Codex from starting its sandbox, as Ubuntu does since 24.04; then each of its commands and edits fails.
import { readFile } from 'node:fs/promises'

/** By these Codex itself knows the refusal, and one that finds no bubblewrap. */
const REFUSED = /^bwrap: .*(?:namespace|uid map|loopback)|^bubblewrap is unavailable/m

/** The profile comes with Ubuntu's packages, and allows it to the system's own bubblewrap alone. */
const ALLOW_IN_UBUNTU =
  'sudo apt install bubblewrap apparmor-profiles && sudo cp /usr/share/apparmor/extra-profiles/bwrap-userns-restrict /etc/apparmor.d/ && sudo systemctl reload apparmor'

const PREREQUISITES = 'developers.openai.com/codex/concepts/sandboxing'

/** Those whose sandbox has started here. */
const started = new Set<string>()

/** What keeps the sandbox of this Codex from starting, and what mends it; nothing where it starts. */
export async function sandboxRefusal(file: string, ask: (args: string[]) => Promise<unknown>) {
  if (process.platform !== 'linux' || started.has(file)) return undefined
  const complaint = await ask(['sandbox', '-c', 'sandbox_mode="read-only"', 'true']).then(
    () => '',
    error => String(error.stderr),
  )
  if (!REFUSED.test(complaint)) {
    started.add(file)
    return undefined
  }
  const restriction = '/proc/sys/kernel/apparmor_restrict_unprivileged_userns'
  const isRestricted = (await readFile(restriction, 'utf8').catch(() => '')).trim() === '1'
  return isRestricted
    ? `This system doesn’t let Codex start its sandbox. Run "${ALLOW_IN_UBUNTU}" in a terminal, then try again. More at ${PREREQUISITES}.`
    : `This system doesn’t let Codex start its sandbox. Install bubblewrap and allow it user namespaces, as ${PREREQUISITES} tells, then try again.`
}
