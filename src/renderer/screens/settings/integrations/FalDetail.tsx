import { useConnectedIntegration } from '../../../data/connected-integration.data.ts'
import { ConnectedService } from './ConnectedService.tsx'
import { ConnectionDetail } from './ConnectionDetail.tsx'
import { useConnectionChanges } from './integrations.data.ts'
import { KeyDialog } from './KeyDialog.tsx'

/** fal, where videos are generated. */
export function FalDetail() {
  const read = useConnectedIntegration('fal')
  const { saveFal, checkFal, removeFal } = useConnectionChanges()
  return (
    <ConnectionDetail
      {...read}
      connect="Connect fal"
      why="Generate videos from a prompt or from your own images. fal bills your account there; nothing is asked for before you approved its estimated cost."
      connected={(connection, edit) => (
        <ConnectedService
          name="fal"
          connection={connection}
          label="API key"
          note="Never shown again"
          onEdit={edit}
          onCheck={checkFal}
          onDisconnect={removeFal}
          afterwards="Its API key is deleted here. Videos stay in Assets; one that is being made at this moment can be fetched once fal is connected again."
        />
      )}
      dialog={close => (
        <KeyDialog
          name="fal"
          isConnected={read.connection !== null}
          description="fal is asked for a price before anything is saved. That costs nothing."
          placeholder="id:secret"
          hint="Make one at fal.ai under Dashboard → Keys, with the scope “API”."
          onSave={saveFal}
          onClose={close}
        />
      )}
    />
  )
}
