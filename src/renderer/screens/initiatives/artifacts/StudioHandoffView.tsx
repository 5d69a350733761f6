/*
 * Turns the stored text of a Studio handoff into two sections, the recorded facts and the pictures
 * of the rendered screens. readStudioHandoff does all the parsing, and a null from it replaces the
 * whole view with a single notice. The one piece of state held here is the colour mode, which
 * picks the source of each picture.
 */
import { useMemo, useState } from 'react'
import { ColorModeToggle } from '../../../components/ColorModeToggle.tsx'
import { ExpandableImage } from '../../../components/ExpandableImage.tsx'
import { Section } from '../../../components/Section.tsx'
import styles from './StudioHandoffView.module.css'
import { readStudioHandoff } from './studio-handoff.ts'

/** What the design studio handed over, and the pictures that prove it. */
export function StudioHandoffView({ content }: { content: string }) {
  // Reading the text parses JSON and builds a data URL for each picture, so it hangs on the text
  // alone: switching the mode renders again without that work.
  const handoff = useMemo(() => readStudioHandoff(content), [content])
  // Dark is a wish, not a promise: a picture without a dark twin goes on showing its light one.
  const [mode, setMode] = useState<'light' | 'dark'>('light')
  if (!handoff)
    return (
      <p className={styles.malformed}>This Studio handoff is malformed, so its source bundle is hidden.</p>
    )
  const { summary, facts, hash, captures, hasDark, screenIds } = handoff
  return (
    <div className={styles.handoff}>
      <Section label="Immutable Studio handoff">
        <p className={styles.summary}>{summary ?? 'No Studio review summary was recorded.'}</p>
        <dl className={styles.facts}>
          {facts.map(({ label, value }) => (
            <div key={label}>
              <dt>{label}</dt>
              <dd title={value}>{value}</dd>
            </div>
          ))}
        </dl>
        {hash !== null && (
          <p className={styles.quiet}>
            Checkpoint hash · <code>{hash}</code>
          </p>
        )}
      </Section>
      <Section
        label="Rendered evidence"
        right={captures.length > 0 && hasDark && <ColorModeToggle mode={mode} onChange={setMode} />}
      >
        {captures.length === 0 ? (
          <p className={styles.quiet}>No rendered evidence is available in this handoff.</p>
        ) : (
          <div className={styles.captures}>
            {captures.map(({ screenId, name, light, dark }) => (
              <figure key={screenId}>
                <ExpandableImage src={(mode === 'dark' && dark) || light} alt={name} />
                <figcaption>{name}</figcaption>
              </figure>
            ))}
          </div>
        )}
        {screenIds.length > 0 && <p className={styles.quiet}>Checkpoint screens · {screenIds.join(' · ')}</p>}
      </Section>
    </div>
  )
}
