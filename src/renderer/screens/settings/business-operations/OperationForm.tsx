import type { PreparedOperation } from '@quorvane/api-server'
import {
  fieldsToFill,
  type OperationContract,
  validateOperationArguments,
} from '@quorvane/operating-contracts'
import { type FormEvent, useRef, useState } from 'react'
import { Button } from '../../../components/Button.tsx'
import { ownDrafts, useOwnDraft } from '../../../data/drafts/own-drafts.ts'
import { useWorkspace } from '../../../lib/workspace.tsx'
import { OperationField } from './OperationField.tsx'
import { OperationReview } from './OperationReview.tsx'
import { type InputTexts, inputOf, textOf, textsOf } from './operation-input.ts'
import { useOperatingActions, useWorkspaceOperations } from './operations.data.ts'
import styles from './operations.module.css'
import { usePreparationExpired } from './preparation-expired.ts'

export interface OperationFormProps {
  operationId: string
  versionId: string
  /** Values that inputs start with, by field. */
  initial: Readonly<Record<string, unknown>>
  discussionId?: string
}

/** Prepares one registered operation, and proposes exactly what was prepared. */
export function OperationForm(props: OperationFormProps) {
  const { operationId, versionId, initial } = props
  const workspace = useWorkspace()
  const { items, loading } = useWorkspaceOperations()
  if (loading) return <p className={styles.quiet}>Loading operation…</p>
  const operation = items.find(item => item.operationId === operationId && item.versionId === versionId)
  if (!operation?.definition || !operation.available)
    return (
      <p role="alert" className={styles.critical}>
        This operation changed or is unavailable. Check its connection in Settings.
      </p>
    )
  return (
    <Form
      key={JSON.stringify([workspace?.workspaceId, operationId, versionId, initial])}
      {...props}
      contract={operation.definition.contract}
    />
  )
}

const inputs = ownDrafts<InputTexts>('qv:operation-input')

function Form({
  contract,
  operationId,
  versionId,
  initial,
  discussionId,
}: OperationFormProps & { contract: OperationContract }) {
  const { busy, prepare, propose } = useOperatingActions()
  const draft = useOwnDraft(inputs, JSON.stringify([operationId, versionId, initial]))
  const texts = draft.value ?? textsOf(initial)
  const [prepared, setPrepared] = useState<PreparedOperation | null>(null)
  const [proposed, setProposed] = useState(false)
  const [error, setError] = useState<string | null>(null)
  // An answer to what stood here before an edit says nothing about what stands here now.
  const edits = useRef(0)
  const expired = usePreparationExpired(prepared?.document.expiresAt)

  function startOver() {
    setPrepared(null)
    setProposed(false)
    setError(null)
  }
  function edit(key: string, text: string) {
    edits.current++
    draft.write({ ...texts, [key]: text })
    startOver()
  }
  /** Runs a request; its end counts only for what it was sent for. */
  async function send<Answer>(
    request: () => Promise<Answer>,
    done: (answer: Answer) => void,
    refusal: string,
  ) {
    const sentFor = edits.current
    try {
      const answer = await request()
      if (edits.current === sentFor) done(answer)
    } catch {
      if (edits.current === sentFor) setError(refusal)
    }
  }
  function submit(event: FormEvent) {
    event.preventDefault()
    startOver()
    void send(
      async () =>
        prepare({
          operationId,
          versionId,
          arguments: validateOperationArguments(contract, inputOf(contract, texts)),
        }),
      setPrepared,
      'This operation could not be prepared. Check its target, field limits and current connection.',
    )
  }
  function proposePrepared({ preparationId }: PreparedOperation) {
    setError(null)
    void send(
      () => propose({ preparationId, ...(discussionId && { discussionId }) }),
      () => {
        setProposed(true)
        draft.clear()
      },
      'The proposal could not be saved. Prepare a new review if the operation changed or expired.',
    )
  }

  return (
    <form className={styles.form} onSubmit={submit}>
      <div>
        <b>{contract.title}</b>
        <p className={styles.about}>{contract.description}</p>
      </div>
      {fieldsToFill(contract).map(field => (
        <OperationField
          key={field.key}
          field={field}
          text={textOf(texts, field.key)}
          onChange={text => edit(field.key, text)}
        />
      ))}
      {prepared && <OperationReview preparation={prepared.document} />}
      {proposed ? (
        <p role="status" className={styles.done}>
          Proposal ready for review. No business change has been made.
        </p>
      ) : (
        <div className={styles.buttons}>
          <Button type="submit" variant={prepared ? 'secondary' : 'primary'} disabled={busy}>
            Prepare review
          </Button>
          {prepared && (
            <Button variant="primary" disabled={busy || expired} onClick={() => proposePrepared(prepared)}>
              Propose action
            </Button>
          )}
        </div>
      )}
      {error && (
        <p role="alert" className={styles.critical}>
          {error}
        </p>
      )}
    </form>
  )
}
