import { Chip } from '../../components/Chip.tsx'
import { MarkdownLite } from '../../components/markdown/Markdown.tsx'
import type { PlanChange } from '../../data/decision-queue.model.ts'
import styles from './changes.module.css'
import { isBrief, previewOf, type ShownEdit, shownEdits } from './plan-change.ts'

/** The edits of a plan, each summed up in a line or with every value before and after. */
export const PlanEdits = ({ change, whole }: { change: PlanChange; whole: boolean }) => (
  <ul className={styles.edits}>
    {shownEdits(change).map((edit, index) => (
      <li key={index}>
        <Chip>{edit.label}</Chip> {edit.title}
        {whole ? <EditDetail edit={edit} /> : <p className={styles.preview}>{previewOf(edit)}</p>}
      </li>
    ))}
  </ul>
)

const EditDetail = ({ edit }: { edit: ShownEdit }) => (
  <dl className={styles.detail}>
    {edit.fields.map(({ name, label, before, after }) => (
      <div key={name}>
        <dt>{label}</dt>
        {before !== null && (
          <dd data-before="">
            <span>Before: </span>
            <Value text={before} />
          </dd>
        )}
        <dd>
          {before !== null && <span>After: </span>}
          <Value text={after} />
        </dd>
      </div>
    ))}
  </dl>
)

const Value = ({ text }: { text: string }) => (isBrief(text) ? text : <MarkdownLite md={text} />)
