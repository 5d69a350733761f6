import { studioModelEfforts } from '@quorvane/operating-contracts'
import { ATTACHMENT_ACCEPT, ATTACHMENT_KINDS_SENTENCE } from '@shared/studio/attachment-kinds.ts'
import { selectionChipLabel } from '@shared/studio/selection.ts'
import { useMemo } from 'react'
import { Notice } from '../../../components/Notice.tsx'
import { RetryButton } from '../../../components/RetryButton.tsx'
import { FileButton } from '../../../conversation/attachments/FileButton.tsx'
import { HowToInstall } from '../../../conversation/composer/HowToInstall.tsx'
import { RoomComposer } from '../../../conversation/composer/RoomComposer.tsx'
import { useComposerDraft } from '../../../conversation/drafts/composer-draft.ts'
import { EffortPicker } from '../../../conversation/pickers/EffortPicker.tsx'
import { ModelPicker } from '../../../conversation/pickers/ModelPicker.tsx'
import type { DesignScreen } from '../design-screen.ts'
import styles from './conversation.module.css'
import type { DesignTalk } from './design-talk.ts'
import { FileTiles, Removable } from './FileTiles.tsx'
import { useStudioAnswers } from './studio-answers.ts'
import { studioModelGroups, useMissingTool } from './studio-models.ts'

export function Composer({ screen, talk }: { screen: DesignScreen; talk: DesignTalk }) {
  const { project, generation, snapshot, selections, locked } = screen
  const { files, author } = talk
  const draft = useComposerDraft('design', project?.id)
  const answers = useStudioAnswers(talk.questions?.draftId)
  const groups = useMemo(() => studioModelGroups(snapshot.models), [snapshot.models])

  const nameOf = (screenId: string) => screen.pages.find(({ id }) => id === screenId)?.name ?? 'Screen'
  const missingTool = useMissingTool(author.model)
  const picksAuthor = !generation.busy && !locked
  return (
    <RoomComposer
      narrow
      sendsComposing
      inputRef={screen.composer}
      value={draft.value}
      onChange={text => screen.isLocked() || draft.setValue(text)}
      placeholder={placeholderFor(screen)}
      readOnly={!snapshot.ready || !project}
      running={generation.busy}
      sending={locked}
      sendingLabel={generation.busy ? 'Stopping…' : 'Send'}
      stopping={false}
      canSend={draft.value.trim() !== '' || files.attachments.length > 0}
      onSend={() => talk.send(draft, answers)}
      onStop={() => void talk.stop()}
      onFiles={given => void files.add(given)}
      error={files.error}
      above={
        <>
          {missingTool && (
            <Notice
              tone="amb"
              actions={
                <>
                  <RetryButton retry={missingTool.lookAgain}>Check again</RetryButton>
                  {missingTool.mustInstall && <HowToInstall />}
                </>
              }
            >
              {missingTool.detail}
            </Notice>
          )}
          {selections.length > 0 && (
            <ul aria-label="Selected elements" className={styles.picks}>
              {selections.map((pick, index) => (
                <Removable
                  key={index}
                  label={selectionChipLabel(pick, nameOf(pick.screenId))}
                  disabled={locked}
                  onRemove={() => screen.setSelections(selections.filter(other => other !== pick))}
                />
              ))}
            </ul>
          )}
          <FileTiles files={files.attachments} disabled={locked} onRemove={gone => files.drop([gone])} />
        </>
      }
    >
      <div className={styles.pickers}>
        <ModelPicker
          size="sm"
          groups={groups}
          model={author.model}
          disabled={!picksAuthor}
          onModelChange={author.setModel}
        />
        <EffortPicker
          levels={studioModelEfforts(author.model)}
          effort={author.effort}
          disabled={!picksAuthor}
          onChange={author.setEffort}
        />
        <FileButton
          label="Attach files"
          tooltip={`Attach ${ATTACHMENT_KINDS_SENTENCE}, or paste or drop them into the message`}
          accept={ATTACHMENT_ACCEPT}
          disabled={locked}
          onFiles={chosen => void files.add(chosen)}
        >
          + Attach
        </FileButton>
      </div>
    </RoomComposer>
  )
}

function placeholderFor({ generation, selectedPage }: DesignScreen) {
  if (generation.busy) return 'Add guidance to interrupt and steer this turn…'
  if (!selectedPage) return 'Describe the first page or a complete flow'
  return selectedPage.projectionKind === 'empty-page'
    ? `Describe ${selectedPage.name}`
    : `Describe a change to ${selectedPage.page?.name ?? selectedPage.name}`
}
