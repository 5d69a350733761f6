import type { PayloadOf } from '@quorvane/operating-contracts'
import { Chip } from '../../components/Chip.tsx'
import { Fact, Facts } from '../../components/Facts.tsx'
import { ExactText } from '../../components/markdown/ExactText.tsx'
import { SeenText } from '../../components/SeenText.tsx'
import styles from './changes.module.css'
import { isBrief, previewOf, type ShownEdit, shownEdits } from './plan-change.ts'

/** The edits of a plan, each summed up in a line or with every value before and after. */
export const PlanEdits = ({
  change,
  whole,
}: {
  change: PayloadOf<'change_initiative_plan'>
  whole: boolean
}) => (
  <ul className={styles.edits}>
    {shownEdits(change).map((edit, index) => (
      <li key={index}>
        <Chip>{edit.label}</Chip> <SeenText prose text={edit.title} />
        {whole ? (
          <EditDetail edit={edit} />
        ) : (
          <p className={styles.preview}>
            <SeenText prose text={previewOf(edit)} />
          </p>
        )}
      </li>
    ))}
  </ul>
)

const EditDetail = ({ edit }: { edit: ShownEdit }) => (
  <Facts>
    {edit.fields.map(({ name, label, before, after }) => (
      <Fact key={name} label={label}>
        {before !== null && (
          <div className={styles.value} data-before="">
            <span>Before: </span>
            <Value text={before} />
          </div>
        )}
        <div className={styles.value}>
          {before !== null && <span>After: </span>}
          <Value text={after} />
        </div>
      </Fact>
    ))}
  </Facts>
)

const Value = ({ text }: { text: string }) =>
  isBrief(text) ? <SeenText prose text={text} /> : <ExactText lite md={text} />
