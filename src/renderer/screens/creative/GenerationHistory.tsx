import type { CreativeGeneration } from '@quorvane/api-server'
import { money } from '@quorvane/operating-contracts'
import { Button } from '../../components/Button.tsx'
import { List } from '../../components/list/List.tsx'
import { ListRow } from '../../components/list/ListRow.tsx'
import { Empty } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { formatDateTime } from '../../lib/dates.ts'
import { GenerationState } from './GenerationState.tsx'

/** Every paid video that was asked for. */
export function GenerationHistory(props: {
  generations: CreativeGeneration[]
  current: string | null
  refresh(): void
}) {
  return (
    <Section
      label="Generation history"
      right={
        <Button size="small" variant="quiet" onClick={props.refresh}>
          Refresh
        </Button>
      }
    >
      {props.generations.length ? (
        <List columns="88px 152px" lines="two">
          {props.generations.map(({ id, request, createdAt, quote, state }) => (
            <ListRow
              key={id}
              to={`/assets?generation=${encodeURIComponent(id)}`}
              current={id === props.current}
              title={request.title}
              detail={`${formatDateTime(createdAt)} · ${request.durationSeconds}s · ${request.resolution}`}
              cells={[
                `Est. ${money(quote.estimatedCostCents, 'USD')}`,
                <GenerationState key="state" state={state} />,
              ]}
            />
          ))}
        </List>
      ) : (
        <Empty>No video requests yet.</Empty>
      )}
    </Section>
  )
}
