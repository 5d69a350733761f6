/*
 * Shows one document, either as it stands now or as the changes of one chosen save. The address
 * holds all the choice there is: the route names the document and the "v" parameter the version.
 * Three reads follow from these: the document, its list of versions and the chosen version.
 * VersionsMenu and the "View latest" button both write "v" through show, and Body decides from the
 * version it gets what to draw.
 */
import type { ArtifactDocument, ArtifactVersionDetail } from '@quorvane/api-server'
import { Navigate, useParams, useSearchParams } from 'react-router'
import { Button, LinkButton } from '../../../components/Button.tsx'
import { Chip } from '../../../components/Chip.tsx'
import { LoadingIndicator } from '../../../components/LoadingIndicator.tsx'
import { TopBar } from '../../../components/layout/TopBar.tsx'
import { Markdown, MarkdownLite } from '../../../components/markdown/Markdown.tsx'
import { Failed } from '../../../components/ReadState.tsx'
import { formatDateTime } from '../../../lib/dates.ts'
import { humanize } from '../../../lib/display-case.ts'
import { useCompanyLibrary } from '../../library/embed.ts'
import { useArtifact, useArtifactVersion, useArtifactVersions } from '../artifacts.data.ts'
import styles from './ArtifactView.module.css'
import { ownScreen, sourceLabel, stripDuplicateHeading } from './artifact.model.ts'
import { DiffView } from './DiffView.tsx'
import { StudioHandoffView } from './StudioHandoffView.tsx'
import { VersionsMenu } from './VersionsMenu.tsx'

const BACK = { to: -1, label: 'Back' } as const

/** Any document that an initiative, a discussion or the library left, with what each save changed. */
export function ArtifactView() {
  const { artifactId } = useParams()
  const [query, setQuery] = useSearchParams()
  // Null when the address names no version, and then useArtifactVersion sends no request.
  const versionId = query.get('v')
  const { artifact, loading, error, retry } = useArtifact(artifactId)
  const versions = useArtifactVersions(artifactId)
  const version = useArtifactVersion(versionId)
  const library = useCompanyLibrary()
  // Stays falsy until the document is read, since its own content decides whether another screen
  // shows it.
  const elsewhere = artifact && ownScreen(artifact)

  // Replaces the history entry, so looking through five versions adds no steps and Back still
  // leaves the document.
  const show = (id: string | null) =>
    setQuery(
      now => {
        // Only "v" is touched, so other parameters in the address survive.
        if (id) now.set('v', id)
        else now.delete('v')
        return now
      },
      { replace: true },
    )

  // Also replaces the entry. Otherwise Back would return here and be sent forward again.
  if (elsewhere) return <Navigate to={elsewhere} replace />
  if (loading) return <LoadingIndicator label="Loading artifact…" />
  // An error wins even if an older copy is still held. Without an error, a missing document gets
  // the "not found" title and no retry.
  if (error || !artifact)
    return (
      <div className={styles.view}>
        <TopBar back={BACK} title={error ? 'Document' : 'Artifact not found'} />
        <div className={styles.page}>
          {error ? (
            <Failed error={error} retry={retry} />
          ) : (
            <p className={styles.reason}>It may have been deleted, or it belongs to another account.</p>
          )}
        </div>
      </div>
    )
  // The edit link appears only if the library lists this document and marks it editable. Until the
  // library has it, the link is simply absent.
  return (
    <div className={styles.view}>
      <TopBar
        back={BACK}
        title={artifact.title}
        right={
          <>
            {library.documents.some(({ id, editable }) => id === artifact.id && editable) && (
              <LinkButton to={`/company?document=${artifact.id}`}>Edit in Library</LinkButton>
            )}
            <VersionsMenu
              current={artifact.updatedAt}
              versions={versions}
              selectedId={versionId}
              onSelect={show}
            />
          </>
        }
      >
        <Chip>{humanize(artifact.type)}</Chip>
        <span className={styles.saved}>{formatDateTime(artifact.updatedAt)}</span>
      </TopBar>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: what scrolls must scroll by keyboard */}
      <div tabIndex={0} className={styles.page}>
        <Body artifact={artifact} version={version} onLatest={() => show(null)} />
      </div>
    </div>
  )
}

interface BodyProps {
  artifact: ArtifactDocument
  version: ArtifactVersionDetail | null
  onLatest(): void
}

/**
 * Picks one of three views, and the order matters. A design handoff is tested first, so a chosen
 * version of it is shown whole and never as a text diff.
 */
function Body({ artifact, version, onLatest }: BodyProps) {
  if (artifact.type === 'studio_design_handoff')
    return <StudioHandoffView content={version?.newContent ?? artifact.content} />
  // The version is null when none is chosen, but also while it is being read or when that failed.
  // In each case the latest text stands here, even if the address already names a version.
  if (!version)
    return (
      <article className={styles.reading}>
        <Markdown md={stripDuplicateHeading(artifact.title, artifact.content)} />
      </article>
    )
  // The diff sets the chosen save against the content just before it, not against the latest text.
  // It therefore shows what that one save did, whatever came later.
  return (
    <>
      <div className={styles.change}>
        <p>
          Changes in the version saved {formatDateTime(version.createdAt)} · {sourceLabel(version.source)}
        </p>
        <Button variant="quiet" onClick={onLatest}>
          View latest →
        </Button>
      </div>
      {version.reason && (
        <div className={styles.reason}>
          <MarkdownLite md={version.reason} />
        </div>
      )}
      <DiffView before={version.previousContent} after={version.newContent} />
    </>
  )
}
