/*
 * Asks the studio which screens of the open project don't follow the current theme, and offers to
 * bring them over or leave them. An answer is kept as the theme's revision under the project's id,
 * both here and in the settings, so a new revision raises the question again. Leaving them settles
 * it at once, while bringing them over starts a turn and hands it settle.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { Notice } from '../../../components/Notice.tsx'
import type { DesignTalk } from '../conversation/design-talk.ts'
import type { DesignScreen } from '../design-screen.ts'
import { saveSettings } from '../open-project.ts'
import { bridge } from '../studio/bridge.ts'

const MOST_NAMED = 3
const LIST = new Intl.ListFormat('en')

/** Said once for each theme: screens with looks of their own keep them until the founder wants otherwise. */
export function OffTheme({ screen, talk }: { screen: DesignScreen; talk: DesignTalk }) {
  const { project, snapshot, generation, locked } = screen
  const { revision } = snapshot.theme
  // Read from the settings on mount only. Later answers are added here, so the notice goes without
  // a new read of the settings.
  const [settled, setSettled] = useState(snapshot.settings.keptLooks ?? {})
  const projectId = project?.id ?? ''
  const isAsked =
    project !== null &&
    revision !== null &&
    project.headCheckpoint !== null &&
    settled[projectId] !== revision
  // Checkpoint and revision are part of the key, so a change of either asks the studio afresh.
  const { data: names = [] } = useQuery({
    queryKey: ['studio', 'off-theme', projectId, project?.headCheckpoint, revision],
    queryFn: () => bridge().screensOffTheme(projectId),
    enabled: isAsked && !generation.busy,
    networkMode: 'always',
    retry: false,
  })
  // Names are an empty list while the studio is asked and when it fails, so neither shows a
  // notice.
  if (!isAsked || revision === null || generation.busy || names.length === 0) return null

  const settle = () => {
    const next = { ...settled, [projectId]: revision }
    setSettled(next)
    saveSettings({ keptLooks: next })
  }
  const isOne = names.length === 1
  const more = names.length - MOST_NAMED
  // A single name left over is written out and not counted: four names are all listed, five become
  // three and "2 more".
  const named = more > 1 ? [...names.slice(0, MOST_NAMED), `${more} more`] : names
  return (
    <Notice
      actions={
        <>
          <Button size="small" variant="quiet" onClick={settle}>
            {isOne ? 'Leave it' : 'Leave them'}
          </Button>
          <Button
            size="small"
            disabled={locked || !snapshot.ready}
            onClick={() => {
              const [screens, their] = isOne ? ['this screen', 'its'] : ['these screens', 'their']
              // Names all the screens, not the shortened list of the notice.
              const words = `Bring ${screens} over to the theme, and keep ${their} content and layout: ${names.join(', ')}.`
              void talk.runTurn(words, [], settle)
            }}
          >
            {isOne ? 'Bring it over' : 'Bring them over'}
          </Button>
        </>
      }
    >
      {LIST.format(named)}{' '}
      {isOne ? 'doesn’t follow this theme and keeps its' : 'don’t follow this theme and keep their'} own look.
    </Notice>
  )
}
