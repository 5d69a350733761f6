import { Plus } from 'lucide-react'
import { Link, useLocation, useNavigate, useSearchParams } from 'react-router'
import { Button, LinkButton } from '../../components/Button.tsx'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Notice } from '../../components/Notice.tsx'
import { PageTitle } from '../../components/PageTitle.tsx'
import { Failed } from '../../components/ReadState.tsx'
import words from '../../components/words.module.css'
import { type CreativeLibraryState, useCreativeLibrary } from '../../data/creative.data.ts'
import { useOwnKey } from '../../data/drafts/own-drafts.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { AssetLibrary } from './AssetLibrary.tsx'
import styles from './assets.module.css'
import { GenerationForm } from './GenerationForm.tsx'
import { GenerationHistory } from './GenerationHistory.tsx'
import { GenerationReview } from './GenerationReview.tsx'

const UNAVAILABLE = 'This generation is unavailable in the current workspace.'

/** Another workspace starts the page afresh. */
export function Assets() {
  const workspace = useWorkspace()
  return workspace && <AssetsView key={workspace.workspaceId} />
}

function AssetsView() {
  const library = useCreativeLibrary()
  const isCreating = useLocation().pathname === '/assets/new'
  return (
    <>
      <PageTitle
        title={isCreating ? 'Generate video' : 'Assets'}
        right={
          <>
            <LinkButton to="/video">Video studio</LinkButton>
            {isCreating ? (
              <LinkButton to="/assets">Asset library</LinkButton>
            ) : (
              <>
                <LinkButton to="/settings/integrations">Connections</LinkButton>
                <LinkButton to="/assets/new" variant="primary">
                  <Plus aria-hidden="true" /> Generate video
                </LinkButton>
              </>
            )}
          </>
        }
      />
      {library.loading ? (
        <LoadingIndicator label="Loading assets…" />
      ) : library.error ? (
        <Failed error={library.error} retry={library.retry} />
      ) : (
        <div className={styles.page}>
          {!library.connected && (
            <Notice actions={<LinkButton to="/settings/integrations?open=fal">Connect fal</LinkButton>}>
              Connect fal to generate video.
            </Notice>
          )}
          {isCreating ? <NewGeneration library={library} /> : <Saved library={library} />}
        </div>
      )}
    </>
  )
}

function NewGeneration({ library }: { library: CreativeLibraryState }) {
  const navigate = useNavigate()
  const draftKey = useOwnKey('qv:generation')
  const variantId = useSearchParams()[0].get('variant')
  const variant = library.generations.find(({ id }) => id === variantId)
  if (variantId && !variant)
    return (
      <p role="alert">
        {UNAVAILABLE}{' '}
        <Link to="/assets/new" className={words.link}>
          Start a new video
        </Link>
        .
      </p>
    )
  return (
    <GenerationForm
      key={variantId}
      library={library}
      variant={variant}
      draftStorageKey={draftKey(variantId ?? 'new')}
      onProposed={id => navigate(`/assets?generation=${encodeURIComponent(id)}`)}
    />
  )
}

function Saved({ library }: { library: CreativeLibraryState }) {
  const asked = useSearchParams()[0].get('generation')
  const generation = library.generations.find(({ id }) => id === asked)
  return (
    <>
      {generation ? (
        <GenerationReview
          key={generation.id}
          generation={generation}
          assets={library.assets}
          connected={library.connected}
        />
      ) : (
        asked && (
          <Notice
            actions={
              <Button size="small" onClick={library.retry}>
                Refresh
              </Button>
            }
          >
            {UNAVAILABLE}
          </Notice>
        )
      )}
      <AssetLibrary {...library} />
      <GenerationHistory generations={library.generations} current={asked} refresh={library.retry} />
    </>
  )
}
