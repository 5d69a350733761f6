/*
 * Shows a theme that waits for a decision: its origin, files and fonts, a sample, the changed
 * variables, and what has no source or drew a warning. It changes nothing itself and reports the
 * choice through onApply and onDiscard, which the drawer ties to the proposal's id.
 */
import type { ThemeProposalSummary } from '@shared/studio/theme.ts'
import type { ReactNode } from 'react'
import { Button } from '../../../components/Button.tsx'
import { ThemeSample } from './ThemeSample.tsx'
import styles from './theme.module.css'

interface Props {
  proposal: ThemeProposalSummary
  /**
   * True while the proposal is being applied and while it is being discarded.
   */
  busy: boolean
  onApply(): void
  onDiscard(): void
}

export function ThemeProposal({ proposal, busy, onApply, onDiscard }: Props) {
  // In changes, a from that is empty or "unset" means that there was no value before, so only the
  // new one is listed.
  const { metadata, changes, unsourced, warnings } = proposal
  const { source, fontFaces } = metadata
  // Not every kind of source has files. The in check narrows the type, and the others get an empty
  // list, which leaves the group out.
  const files = 'files' in source ? source.files : []
  return (
    <article aria-label="Proposed theme" className={styles.proposal}>
      <header>
        <b>Proposed theme</b>
        <small>{sourceLabel(source)}</small>
      </header>
      {files.length > 0 && (
        <Group title="Source files">
          {files.map(({ path }) => (
            <p key={path}>{path}</p>
          ))}
        </Group>
      )}
      {fontFaces.length > 0 && (
        <Group title="Fonts">
          {fontFaces.map(({ family, weight, style }, index) => (
            <p key={index}>
              {family} · {weight} · {style}
            </p>
          ))}
        </Group>
      )}
      <ThemeSample changes={changes} />
      <details className={styles.variables}>
        <summary>Changes · {changes.length}</summary>
        {changes.map(({ name, from, to }) => (
          <p key={name} className={styles.change}>
            <span>{name}</span>
            {from && from !== 'unset' && <del>{from}</del>} <ins>{to}</ins>
          </p>
        ))}
      </details>
      {unsourced.length > 0 && (
        <Group title={`No source · ${unsourced.length}`}>
          <p>{unsourced.join(', ')}</p>
        </Group>
      )}
      {warnings.map((warning, index) => (
        <p key={index} className={styles.missing}>
          {warning}
        </p>
      ))}
      <div className={styles.decide}>
        <Button size="small" disabled={busy} onClick={onDiscard}>
          Discard
        </Button>
        <Button size="small" variant="primary" busy={busy} busyLabel="Applying…" onClick={onApply}>
          Apply
        </Button>
      </div>
    </article>
  )
}

/**
 * Codebases and imported designs go by their own names; what is neither counts as made from the
 * founder's words.
 */
function sourceLabel(source: ThemeProposalSummary['metadata']['source']) {
  if (source.kind === 'codebase') return source.codebaseName
  return source.kind === 'imported-design' ? source.setName : 'Your instruction'
}

/**
 * Draws its heading whatever it is given, so each caller checks first that there is something to
 * list.
 */
const Group = ({ title, children }: { title: string; children: ReactNode }) => (
  <div className={styles.group}>
    <h4>{title}</h4>
    {children}
  </div>
)
