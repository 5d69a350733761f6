import guide from '../../../../../docs/tool-server.md?raw'
import { Button } from '../../../components/Button.tsx'
import { DialogFrame } from '../../../components/DialogFrame.tsx'
import { Markdown } from '../../../components/markdown/Markdown.tsx'
import styles from './integrations.module.css'

const [title = '', body = ''] = [/^# (.*)$/m.exec(guide)?.[1], guide.replace(/^# .*$/m, '')]

/** For whoever develops the server: the same text that stands in the repository. */
export default function ToolServerGuide({ onClose }: { onClose(): void }) {
  return (
    <DialogFrame title={title} wide onDismiss={onClose}>
      <div className={styles.guide}>
        <Markdown md={body} />
      </div>
      <Button onClick={onClose}>Close</Button>
    </DialogFrame>
  )
}
