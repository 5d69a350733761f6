import { INSTALL_CLAUDE_CODE, terminalOf } from '@quorvane/operating-contracts'
import { RetryButton } from '../../components/RetryButton.tsx'
import type { useNativeRuntimes } from '../../data/runtimes.data.ts'
import { isOffline, runtimeLine } from '../../data/runtimes.model.ts'
import { desktopBridge } from '../../lib/desktop.ts'
import styles from './setup.module.css'

const TOOLS = [
  { name: 'Claude Code', install: INSTALL_CLAUDE_CODE, signIn: 'claude' },
  { name: 'Codex', install: 'npm install -g @openai/codex', signIn: 'codex login' },
]

/** What setup will run on, or how to come by an agent tool. */
export function AgentTool({ runtimes }: { runtimes: ReturnType<typeof useNativeRuntimes> }) {
  const { data, loading, error, refetch } = runtimes
  const line = runtimeLine(data, loading, error)
  if (!data || data.default || isOffline(data)) return <p className={styles.line}>{line}</p>
  return (
    <div className={styles.tools}>
      <p>{line}</p>
      <p>One of them is enough. In {terminalOf(desktopBridge()?.platform)}, install it and sign in:</p>
      <dl>
        {TOOLS.map(({ name, install, signIn }) => (
          <div key={name}>
            <dt>{name}</dt>
            <dd>
              {/* Two lines, since Windows' usual terminal doesn't know "&&". */}
              <code>
                {install}
                <br />
                {signIn}
              </code>
            </dd>
          </div>
        ))}
      </dl>
      <p>If npm answers “EACCES”, begin its line with “sudo”.</p>
      <RetryButton retry={refetch}>Check again</RetryButton>
    </div>
  )
}
