/*
 * Lists the codebases that the desktop application reads for the studio and lets the founder add
 * or remove them and their theme sources. The list and its single running change come from
 * `useCodebases`, which the section passes on to each row. Rows hand `change` a function that
 * receives the desktop bridge and the workspace slug, and the list is read again once that has
 * settled, whether it worked or not.
 */
import type { CodebaseListing } from '@shared/codebases.ts'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { ConfirmDialog } from '../../../components/ConfirmDialog.tsx'
import { Empty, ReadState } from '../../../components/ReadState.tsx'
import { Section } from '../../../components/Section.tsx'
import { ThemeSourceControls } from '../../../components/ThemeSourceControls.tsx'
import { useCodebases } from './folders.data.ts'
import styles from './folders.module.css'

type Codebases = ReturnType<typeof useCodebases>

export function DeviceCodebases() {
  const registry = useCodebases()
  const { onDevice, codebases, loading, error, retry, changing, refusal, change } = registry
  const label = 'Codebases on this device'
  // In a browser the hook returns an empty list and its changes do nothing, so the section must
  // stop here; otherwise it would offer an Add button without effect.
  if (!onDevice)
    return (
      <Section label={label}>
        <Empty>
          The design studio reads these on your own machine. Open the desktop application to choose them; a
          browser can’t reach them.
        </Empty>
      </Section>
    )
  return (
    <Section
      label={label}
      right={
        <Button
          size="small"
          disabled={changing}
          onClick={() => change((company, slug) => company.addCodebase(slug))}
        >
          Add codebase…
        </Button>
      }
    >
      <ReadState
        {...{ loading, error, retry }}
        empty={
          codebases.length === 0 &&
          'The design studio takes your product’s look from the codebases you add. They are only read.'
        }
      >
        <ul className={styles.codebases}>
          {codebases.map(codebase => (
            <Codebase key={codebase.id} codebase={codebase} registry={registry} />
          ))}
        </ul>
      </ReadState>
      {refusal && (
        <p role="alert" className={styles.refusal}>
          {refusal}
        </p>
      )}
    </Section>
  )
}

/**
 * Takes the whole registry so that one running change disables the buttons of every row. A missing
 * folder can't be given new theme sources, but those it has can still be removed, and so can the
 * codebase itself.
 */
function Codebase({ codebase, registry }: { codebase: CodebaseListing; registry: Codebases }) {
  const { id, name, path, exists, themeSources } = codebase
  const { change, changing } = registry
  // Kept per row, so the dialog asks about the codebase whose button was pressed.
  const [removing, setRemoving] = useState(false)
  return (
    <li>
      <header>
        <b>{name}</b>
        {!exists && <Chip tone="crit">Missing</Chip>}
        <Button
          size="small"
          variant="quiet"
          aria-label={`Remove ${name}`}
          disabled={changing}
          onClick={() => setRemoving(true)}
        >
          Remove
        </Button>
        <code>{path}</code>
      </header>
      <ThemeSourceControls
        sources={themeSources}
        addDisabled={changing || !exists}
        removeDisabled={changing}
        onAddFiles={() => change((company, slug) => company.addThemeFiles(slug, id))}
        onAddDirectory={() => change((company, slug) => company.addThemeDirectories(slug, id))}
        onRemove={source => change((company, slug) => company.removeThemeSource(slug, id, source))}
      />
      {removing && (
        <ConfirmDialog
          title={`Remove ${name}?`}
          description="Quorvane forgets it and its theme sources. The folder itself stays as it is."
          confirmLabel="Remove"
          onConfirm={() => {
            // Closes the dialog without waiting for the removal. If that fails, the row stays and
            // the reason appears below the list.
            setRemoving(false)
            change((company, slug) => company.removeCodebase(slug, id))
          }}
          onClose={() => setRemoving(false)}
        />
      )}
    </li>
  )
}
