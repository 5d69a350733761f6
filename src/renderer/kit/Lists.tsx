import { MemoryRouter } from 'react-router'
import { Chip } from '../components/Chip.tsx'
import { LinkRow } from '../components/LinkRow.tsx'
import { ReadState } from '../components/ReadState.tsx'
import { Section } from '../components/Section.tsx'

const read = { loading: false, error: null, retry() {} }

/** A list with something in it, an empty one, and one that could not be read. */
export const Lists = () => (
  <MemoryRouter>
    <Section label="Lists">
      <ReadState {...read} empty={false}>
        <LinkRow to="/" title="Season opening" detail="Posts, one ad, a credit for early birds.">
          9h ago
          <Chip>Plan</Chip>
        </LinkRow>
        <LinkRow
          to="/"
          title="One description of a berth that fits all sixty-one marinas, their piers, buoys and boxes"
          detail="Gives way first"
        >
          3d ago
          <Chip tone="amb">2 to approve</Chip>
        </LinkRow>
      </ReadState>
    </Section>
    <Section label="Nothing yet">
      <ReadState {...read} empty="Initiatives will stand here, from plan to result.">
        {null}
      </ReadState>
    </Section>
    <Section label="Not read">
      <ReadState {...read} error="Quorvane could not reach its server." empty="">
        {null}
      </ReadState>
    </Section>
  </MemoryRouter>
)
