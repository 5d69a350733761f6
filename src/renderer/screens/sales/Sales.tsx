import { Navigate, useParams, useSearchParams } from 'react-router'
import { LoadingIndicator } from '../../components/LoadingIndicator.tsx'
import { Room } from '../../components/layout/Room.tsx'
import { TopBar } from '../../components/layout/TopBar.tsx'
import { Failed } from '../../components/ReadState.tsx'
import { useSalesRecord } from '../../data/sales.data.ts'
import { useWorkspace } from '../../lib/workspace.tsx'
import { AudienceRoom } from './AudienceRoom.tsx'
import { LeadRoom } from './LeadRoom.tsx'
import { PipelineSettings } from './pipeline/PipelineSettings.tsx'
import { SalesIndex } from './SalesIndex.tsx'

/** Starts afresh for another workspace, record or kind of new record. */
export function Sales() {
  const { recordId } = useParams()
  const [query] = useSearchParams()
  const slug = useWorkspace()?.workspaceSlug
  if (!recordId) return <SalesIndex key={slug} />
  if (recordId === 'pipeline') return <PipelineSettings key={slug} />
  const kind = query.get('kind')
  if (recordId !== 'new') return <SavedRecord key={`${slug} ${recordId}`} recordId={recordId} />
  return kind === 'audience' ? (
    <AudienceRoom key={`${slug} audience`} detail={null} />
  ) : (
    <LeadRoom key={`${slug} lead`} detail={null} />
  )
}

function SavedRecord({ recordId }: { recordId: string }) {
  const { data, loading, retry } = useSalesRecord(recordId)
  if (!data)
    return (
      <Room bar={<TopBar back={{ to: '/sales', label: 'Back to Sales Studio' }} title="Sales record" />}>
        {loading ? (
          <LoadingIndicator label="Loading sales record…" />
        ) : (
          <Failed error="This sales record could not be loaded." retry={retry} />
        )}
      </Room>
    )
  const { document } = data.record
  // The talk about all audiences goes by the pipeline's id.
  if (!('kind' in document)) return <Navigate to="/sales?tab=audiences" replace />
  return document.kind === 'audience' ? <AudienceRoom detail={data} /> : <LeadRoom detail={data} />
}
