import type { PosthogConnection } from '@quorvane/api-server'
import { useState } from 'react'
import { TextField } from '../../../components/fields/TextField.tsx'
import { useConnectedIntegration } from '../../../data/connected-integration.data.ts'
import { ConnectedService } from './ConnectedService.tsx'
import { ConnectionDetail } from './ConnectionDetail.tsx'
import { useConnectionChanges } from './integrations.data.ts'
import { KeyDialog } from './KeyDialog.tsx'

/** PostHog, where a company counts what people do in its product. */
export function PosthogDetail() {
  const read = useConnectedIntegration('posthog')
  const { checkPosthog, removePosthog } = useConnectionChanges()
  return (
    <ConnectionDetail
      {...read}
      connect="Connect PostHog"
      why="Your agents can read what people do in your product, and put the numbers that matter on record. Nothing changes in PostHog."
      connected={(connection, edit) => (
        <ConnectedService
          name="PostHog"
          connection={connection}
          label={`Project ${connection.metadata.projectId}`}
          note={
            <>
              <code>{connection.metadata.host}</code>
              <br />
              With a personal API key, which is never shown again
            </>
          }
          onEdit={edit}
          onCheck={checkPosthog}
          onDisconnect={removePosthog}
          afterwards="Its API key is deleted here. Numbers that your agents put on record stay."
        />
      )}
      dialog={close => <PosthogDialog connection={read.connection} onClose={close} />}
    />
  )
}

function PosthogDialog({ connection, onClose }: { connection: PosthogConnection | null; onClose(): void }) {
  const { savePosthog } = useConnectionChanges()
  const [host, setHost] = useState(connection?.metadata.host ?? 'https://us.posthog.com')
  const [project, setProject] = useState(String(connection?.metadata.projectId ?? ''))
  const fields = (
    <>
      <TextField
        label="Address"
        type="url"
        autoComplete="off"
        hint="https://eu.posthog.com for projects in Europe, or your own server."
        value={host}
        onChange={event => setHost(event.target.value)}
      />
      <TextField
        label="Project number"
        inputMode="numeric"
        autoComplete="off"
        hint="It stands in PostHog’s address after /project/."
        value={project}
        onChange={event => setProject(event.target.value)}
      />
    </>
  )
  return (
    <KeyDialog
      name="PostHog"
      isConnected={connection !== null}
      description="PostHog is asked one small question before anything is saved."
      placeholder="phx_…"
      hint="Make a personal API key in PostHog’s settings, with the scope “Query: read”."
      more={{ fields, isComplete: Boolean(host.trim()) && /^\s*[1-9]\d*\s*$/.test(project) }}
      onSave={key => savePosthog({ host, projectId: Number(project), key })}
      onClose={onClose}
    />
  )
}
