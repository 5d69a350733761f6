import { Navigate, useParams } from 'react-router'

/** Cases open inside the inbox. */
export function CaseRedirect() {
  const { caseId } = useParams()
  return <Navigate to={caseId ? `/operations?case=${encodeURIComponent(caseId)}` : '/operations'} replace />
}
