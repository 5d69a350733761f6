import { useConnectedIntegration } from '../../../data/connected-integration.data.ts'
import { ConnectedService } from './ConnectedService.tsx'
import { ConnectionDetail } from './ConnectionDetail.tsx'
import { useConnectionChanges } from './integrations.data.ts'
import { KeyDialog } from './KeyDialog.tsx'
import { SocialDestinations } from './SocialDestinations.tsx'

/** The service through which the company publishes, runs ads and answers people on its social networks. */
export function ZernioDetail() {
  const read = useConnectedIntegration('zernio')
  const { saveZernio, checkZernio, removeZernio } = useConnectionChanges()
  return (
    <ConnectionDetail
      {...read}
      connect="Connect Zernio"
      why="Zernio is the service by which Quorvane reaches Instagram, TikTok, X, LinkedIn and Facebook: posts, ads, comments and messages. You need an account at zernio.com and one key from it; then you sign in to your networks from here."
      connected={(connection, edit) => (
        <ConnectedService
          name="Zernio"
          connection={connection}
          label="Zernio"
          note="With an API key, which is never shown again"
          onEdit={edit}
          onCheck={checkZernio}
          onDisconnect={removeZernio}
          afterwards="Its API key is deleted here. Posts that are scheduled at your networks still go out, and ads that run go on: cancel and pause them first."
        >
          <SocialDestinations connectionId={connection.connectionId} />
        </ConnectedService>
      )}
      dialog={close => (
        <KeyDialog
          name="Zernio"
          isConnected={read.connection !== null}
          description="Zernio is asked which accounts it reaches before anything is saved."
          placeholder="sk_…"
          hint="Sign in at zernio.com and make a key under Settings → API keys."
          onSave={saveZernio}
          onClose={close}
        />
      )}
    />
  )
}
