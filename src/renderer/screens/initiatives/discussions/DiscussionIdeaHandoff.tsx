/*
 * Lets the founder turn an agent's answer into an opportunity or an Initiative brief. A button
 * begins an idea, which is written as a draft under the discussion's id and edited in `IdeaForm`.
 * Saving sends it with the message it began from; success clears the draft and a line with a link
 * takes the form's place, while failure leaves the words and shows the error. What is drawn
 * follows from the draft, the mutation and the brief saved earlier.
 */
import { WORK_CAPABILITIES } from '@quorvane/operating-contracts'
import { useMutation } from '@tanstack/react-query'
import { type FormEvent, useState } from 'react'
import { Link } from 'react-router'
import { Button } from '../../../components/Button.tsx'
import { SelectField } from '../../../components/fields/SelectField.tsx'
import { TextArea, TextField } from '../../../components/fields/TextField.tsx'
import { useInlineForm } from '../../../components/inline-form.ts'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { useRefresh } from '../../../data/refresh.ts'
import { useRequest } from '../../../data/request.ts'
import { type ApiInputs, useTRPC } from '../../../lib/api.ts'
import { failureMessage } from '../../../lib/errors.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'
import styles from './discussions.module.css'

/**
 * Taken from the API's input, so a new destination there fails to compile until `WORDS` has words
 * for it.
 */
type Destination = ApiInputs['promoteDiscussionIdea']['destination']

const WORDS: Record<Destination, { begin: string; save: string; saved: string; open: string }> = {
  opportunity: {
    begin: 'Capture opportunity',
    save: 'Save opportunity',
    saved: 'Opportunity saved.',
    open: 'Open opportunity',
  },
  initiative_brief: {
    begin: 'Draft Initiative brief',
    save: 'Save Initiative brief',
    saved: 'Initiative brief saved.',
    open: 'Start Initiative',
  },
}
const startFrom = (briefId: string) => `/initiatives/new?discussionHandoffId=${encodeURIComponent(briefId)}`

/**
 * Serves both as the cut for the message and as the limit of the field, so a prefilled text is not
 * longer than the field allows.
 */
const LONGEST = 20_000
const AREAS = WORK_CAPABILITIES.map(value => ({ value, label: value }))

/**
 * Refreshes the discussion itself and the lists of work items, missions and discussions once an
 * idea is saved. React Query waits for a promise returned from `onSuccess` before the mutation
 * counts as done.
 */
function usePromotion() {
  const trpc = useTRPC()
  const refresh = useRefresh()
  return useMutation(
    trpc.promoteDiscussionIdea.mutationOptions({
      onSuccess: (_, { discussionId }) =>
        refresh(
          trpc.getMission.queryFilter({ sessionId: discussionId }),
          trpc.listWorkItems.pathFilter(),
          trpc.listMissionBoard.pathFilter(),
          trpc.listWorkspaceDiscussions.pathFilter(),
        ),
    }),
  )
}

/** An idea while it is written down. It keeps its message, though the agent says more meanwhile. */
interface Idea {
  /**
   * The message the idea began from, which is sent as its source even if a later one is the latest
   * by then.
   */
  messageId: string
  destination: Destination
  title: string
  description: string
  capability: (typeof WORK_CAPABILITIES)[number]
  /** Cancelled: its words are there for whoever begins again under the same message. */
  isAside?: boolean
}
/**
 * Lives outside the component, with one idea for each discussion.
 */
const ideas = ownDrafts<Idea>('qv:idea')

/** Offers to make something of the agent's latest answer. */
export function DiscussionIdeaHandoff({
  discussionId,
  messageId,
  content,
  savedBriefId,
}: {
  discussionId: string
  messageId: string
  content: string
  /** The brief that was made of this answer before. */
  savedBriefId?: string | undefined
}) {
  const workspace = useWorkspace()
  const workspaceSlug = workspace?.workspaceSlug
  const promotion = usePromotion()
  const promote = useRequest(promotion.mutateAsync)
  const draft = useOwnDraft(ideas, discussionId)
  const kept = draft.value
  // An idea put aside is treated as none for drawing, while `kept` still has its words for
  // `begin`.
  const idea = kept?.isAside ? null : kept
  // Said until the agent says more.
  const [savedUnder, setSavedUnder] = useState<string | null>(null)
  // A form that was left open takes no focus from whoever comes back.
  const [pressed, setPressed] = useState(false)
  // The mutation's result counts only under the message that was latest when saving. A new answer
  // hides it and brings back the buttons.
  const justSaved = savedUnder === messageId ? promotion.data : undefined
  const earlier = savedBriefId && { destination: 'initiative_brief' as const, href: startFrom(savedBriefId) }
  // What was saved just now goes before the brief saved earlier.
  const made = justSaved ?? earlier
  const saved = made && (
    <p role="status" className={styles.handoff}>
      {WORDS[made.destination].saved} {/* Before the setup is finished nothing of it can be reached. */}
      {workspace?.setupComplete && (
        <Link to={made.href} className={styles.link}>
          {WORDS[made.destination].open}
        </Link>
      )}
    </p>
  )
  // Right after saving only the line is shown. A brief from earlier does not end here: its line
  // stands above the buttons, so another idea can be begun.
  if (!idea && justSaved) return saved
  function begin(destination: Destination) {
    // Clears the last result and error, which would otherwise show up with the new idea.
    promotion.reset()
    setPressed(true)
    // Under the same message the words written before come back and only the destination changes.
    // An idea set aside under another message is replaced below.
    if (kept?.messageId === messageId) return draft.write({ ...kept, destination, isAside: false })
    // A field's `maxLength` limits typing but not a value set by code, so the text is cut here.
    const description = content.slice(0, LONGEST)
    // The title starts empty, which keeps the save button disabled until there is one.
    draft.write({ messageId, destination, title: '', description, capability: 'product' })
  }
  if (!idea)
    return (
      <>
        {saved}
        <div className={styles.handoff}>
          {(['opportunity', 'initiative_brief'] as const).map(choice => (
            <Button key={choice} variant="quiet" size="small" onClick={() => begin(choice)}>
              {WORDS[choice].begin}
            </Button>
          ))}
        </div>
      </>
    )
  // Also for whoever left meanwhile and came back.
  const saving = draft.isBusy
  const save = (event: FormEvent) => {
    event.preventDefault()
    // Submitting again during a save would create the idea twice, and without a workspace there is
    // nowhere to save it.
    if (saving || !workspaceSlug) return
    // Takes out what the API does not get under these names: the message goes as
    // `sourceMessageIds`, and `isAside` only matters here.
    const { messageId: source, isAside: _, ...words } = idea
    // The latest message, not the idea's source: the line is to stay until the agent says more,
    // and the source may already be older. If saving fails there is no result, so nothing is
    // called saved.
    setSavedUnder(messageId)
    // The draft is cleared only on success. The empty handler keeps a failure from becoming an
    // unhandled rejection.
    draft
      .during(promote({ workspaceSlug, discussionId, sourceMessageIds: [source], ...words }))
      .then(draft.clear, () => {
        // Shown from the mutation itself.
      })
  }
  // Writes the whole idea anew with the changed part, so each keystroke is in the draft and not in
  // the form.
  const change = (part: Partial<Idea>) => draft.write({ ...idea, ...part })
  return (
    <IdeaForm
      idea={idea}
      pressed={pressed}
      saving={saving}
      error={promotion.error && failureMessage(promotion.error, 'Could not save the idea.')}
      change={change}
      onSave={save}
      onClose={() => change({ isAside: true })}
    />
  )
}

interface IdeaFormProps {
  idea: Idea
  /**
   * True once an idea was begun since mounting; a form found open has it false.
   */
  pressed: boolean
  saving: boolean
  error: string | null
  change(part: Partial<Idea>): void
  onSave(event: FormEvent): void
  onClose(): void
}

/**
 * Holds no state: its values come from the idea and go back through `change`. Cancelling therefore
 * loses nothing, as `onClose` only marks the idea as put aside.
 */
function IdeaForm({ idea, pressed, saving, error, change, onSave, onClose }: IdeaFormProps) {
  const { destination, title, description, capability } = idea
  // While saving there is no close handler to give, matching the disabled Cancel button, so the
  // form stays until the outcome is known.
  const form = useInlineForm<HTMLFormElement>(saving ? null : onClose, pressed)
  return (
    <form ref={form} className={styles.idea} onSubmit={onSave}>
      <TextField
        label="Title"
        required
        maxLength={160}
        disabled={saving}
        value={title}
        onChange={event => change({ title: event.target.value })}
      />
      <TextArea
        label="Problem, reasoning and evidence"
        required
        rows={5}
        maxLength={LONGEST}
        disabled={saving}
        value={description}
        onChange={event => change({ description: event.target.value })}
      />
      <SelectField
        label="Idea area"
        options={AREAS}
        disabled={saving}
        value={capability}
        onChange={next => change({ capability: WORK_CAPABILITIES.find(one => one === next)! })}
      />
      <p className={styles.dim}>The selected message is retained as source evidence.</p>
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      <footer>
        <Button disabled={saving} onClick={onClose}>
          Cancel
        </Button>
        <Button
          type="submit"
          variant="primary"
          disabled={!title.trim() || !description.trim()}
          busy={saving}
          busyLabel="Saving…"
        >
          {WORDS[destination].save}
        </Button>
      </footer>
    </form>
  )
}
