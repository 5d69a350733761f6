import type { InitiativeBuild } from '@quorvane/api-server'
import { Hammer } from 'lucide-react'
import { Chip } from '../../../../components/Chip.tsx'
import { StreamLine } from '../StreamLine.tsx'
import { BuildState } from './BuildParts.tsx'
import { isAtWork, progressOf } from './build-agents.ts'

/** Stands in the stream where the Build was started. */
export const InitiativeBuildLine = ({
  build,
  onOpen,
}: {
  build: InitiativeBuild
  onOpen(buildId: string): void
}) => (
  <StreamLine
    id={`build-${build.id}`}
    icon={<Hammer />}
    kind="Build"
    title={build.title}
    meta={build.total > 1 ? progressOf(build) : null}
    chip={
      build.blocked.length > 0 && !isAtWork(build) ? (
        <Chip tone="crit">Blocked</Chip>
      ) : (
        <BuildState build={build} />
      )
    }
    onOpen={() => onOpen(build.id)}
  />
)
