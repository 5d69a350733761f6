import {
  WORK_CAPABILITIES,
  WORK_HORIZONS,
  WORK_PRIORITIES,
  WORK_STATUSES,
  type WorkDocument,
} from '@quorvane/operating-contracts'
import { Link } from 'react-router'
import { CheckField } from '../../components/fields/choices.tsx'
import { SelectField } from '../../components/fields/SelectField.tsx'
import { TextField } from '../../components/fields/TextField.tsx'
import { Section } from '../../components/Section.tsx'
import { useMissions } from '../../data/mission-board.data.ts'
import { useWorkItems } from '../../data/work-items.data.ts'
import { workLabel } from '../../data/work-items.model.ts'
import styles from './editor.module.css'
import { WorkEvidenceFields } from './WorkEvidenceFields.tsx'
import { titleOf } from './WorkMarks.tsx'
import type { WorkEditorState } from './work-editor.ts'
import { isProductWork, withDescendants } from './work-view.ts'

const labelled = (words: readonly string[]) => words.map(value => ({ value, label: workLabel(value) }))

/** Where it stands, whom it concerns and what it hangs together with. */
export function WorkPlanning({ editor }: { editor: WorkEditorState }) {
  const { item, document, change } = editor
  const { records } = useWorkItems()
  const missions = useMissions()
  const locked = item?.locked ?? false
  const { parentId, missionId, dependencyIds } = document

  // A customer’s bug has a Build of its own, which moves it on.
  const isBug = document.kind === 'task' && document.evidence.some(({ kind }) => kind === 'case')
  const isLeftAlone =
    item && !missionId && !parentId && ['backlog', 'ready', !isBug && 'in_progress'].includes(document.status)

  const own = item ? withDescendants(records, item.id) : new Set<string>()
  const work = records.filter(isProductWork)
  const candidates = work.filter(({ id, document }) => !own.has(id) && !document.archived)
  const children = item ? work.filter(each => each.document.parentId === item.id) : []
  const parent = records.find(({ id }) => id === parentId)

  const select = (
    field: 'status' | 'priority' | 'horizon' | 'capability',
    words: readonly string[],
    disabled = locked,
  ) => (
    <SelectField
      label={workLabel(field)}
      value={document[field]}
      options={labelled(words)}
      disabled={disabled}
      onChange={word => change({ [field]: word } as Partial<WorkDocument>)}
    />
  )
  return (
    <>
      <Section label="Planning">
        <div className={styles.planning}>
          {select('status', WORK_STATUSES, false)}
          <div className={styles.pair}>
            {select('priority', WORK_PRIORITIES)}
            {select('horizon', WORK_HORIZONS)}
          </div>
          {select('capability', WORK_CAPABILITIES)}
          <TextField
            label="Owner"
            maxLength={160}
            value={document.owner}
            readOnly={locked}
            onChange={event => change({ owner: event.target.value })}
          />
          <SelectField
            label="Initiative"
            value={missionId ?? ''}
            options={[
              { value: '', label: 'Standalone' },
              ...missions.map(({ id, title }) => ({ value: id, label: title })),
            ]}
            placeholder="Another conversation"
            disabled={locked || parentId !== null}
            hint={
              <>
                {parentId && `Inherited from ${parent?.document.title || 'parent work'}. `}
                {missionId && (
                  <Link to={`/initiatives/${encodeURIComponent(missionId)}`} className={styles.link}>
                    Open the Initiative
                  </Link>
                )}
                {isLeftAlone && (
                  <>
                    No agent works on it by itself.{' '}
                    <Link to="/initiatives/new" className={styles.link}>
                      Start an Initiative
                    </Link>{' '}
                    and name it there.
                  </>
                )}
              </>
            }
            onChange={id => change({ missionId: id || null })}
          />
          <SelectField
            label="Parent"
            value={parentId ?? ''}
            options={[
              { value: '', label: 'No parent' },
              ...candidates.map(each => ({ value: each.id, label: titleOf(each) })),
            ]}
            placeholder={parent ? titleOf(parent) : 'Unknown work'}
            disabled={locked}
            onChange={id => {
              const chosen = candidates.find(each => each.id === id)
              change(chosen ? { parentId: id, missionId: chosen.document.missionId } : { parentId: null })
            }}
          />
        </div>
      </Section>

      <Section label="Dependencies">
        {candidates.length === 0 && <p className={styles.quiet}>No other work can be linked yet.</p>}
        {/* Locked boxes take no focus that would scroll them. */}
        <div tabIndex={locked ? 0 : undefined} className={styles.dependencies}>
          {candidates.map(each => (
            <CheckField
              key={each.id}
              label={titleOf(each)}
              checked={dependencyIds.includes(each.id)}
              disabled={locked}
              onChange={checked =>
                change({
                  dependencyIds: checked
                    ? [...dependencyIds, each.id]
                    : dependencyIds.filter(id => id !== each.id),
                })
              }
            />
          ))}
        </div>
      </Section>

      <WorkEvidenceFields editor={editor} />

      {children.length > 0 && (
        <Section label="Subtasks">
          <ul className={styles.subtasks}>
            {children.map(child => (
              <li key={child.id}>
                <Link to={`/product/${encodeURIComponent(child.id)}`}>
                  {child.document.title || 'Untitled task'}
                </Link>
                <span>{workLabel(child.document.status)}</span>
              </li>
            ))}
          </ul>
        </Section>
      )}
      {item && !locked && (
        <Link
          className={styles.link}
          to={`/product/new?${new URLSearchParams({ parentId: item.id, missionId: missionId ?? '', kind: 'task' })}`}
        >
          + Add subtask
        </Link>
      )}
      <CheckField
        label="Archive this work"
        checked={document.archived}
        disabled={locked}
        onChange={archived => change({ archived })}
      />
    </>
  )
}
