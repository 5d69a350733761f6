import type { CreativeGeneration, MediaRecord } from '@quorvane/api-server'
import { FilterBar, SearchField } from '../../components/FilterBar.tsx'
import { useGradualLength } from '../../components/gradual-length.ts'
import { Empty } from '../../components/ReadState.tsx'
import { Section } from '../../components/Section.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { useVisitState } from '../../lib/visit-state.ts'
import { AddFiles } from './AddFiles.tsx'
import { AssetCard } from './AssetCard.tsx'
import styles from './assets.module.css'

const TYPES = [
  { value: 'all', label: 'All assets' },
  { value: 'video', label: 'Videos' },
  { value: 'image', label: 'Images' },
]

export const matches = ({ title, description, mimeType }: MediaRecord, type: string, search: string) =>
  (type === 'all' || mimeType.startsWith(`${type}/`)) &&
  `${title} ${description ?? ''}`.toLowerCase().includes(search.toLowerCase())

export function AssetLibrary(props: { assets: MediaRecord[]; generations: CreativeGeneration[] }) {
  const { assets, generations } = props
  const [type, setType] = useVisitState('asset type', 'all')
  const [search, setSearch] = useVisitState('asset search', '')
  const visible = assets.filter(asset => matches(asset, type, search))
  const drawn = useGradualLength(visible.length)
  return (
    <Section
      label={
        <>
          Library <span className={styles.count}>{assets.length}</span>
        </>
      }
      right={<AddFiles tooltip="Add images and videos to the library" />}
    >
      <FilterBar>
        <SearchField label="Search assets" value={search} onChange={setSearch} />
        <StudioSelect ariaLabel="Asset type" value={type} options={TYPES} onChange={setType} />
      </FilterBar>
      {visible.length ? (
        <ul className={styles.cards}>
          {visible.slice(0, drawn).map(asset => (
            <AssetCard
              key={asset.id}
              asset={asset}
              generation={generations.find(({ mediaId }) => mediaId === asset.id)}
            />
          ))}
        </ul>
      ) : assets.length ? (
        <Empty title="No assets match this search.">Try another title or asset type.</Empty>
      ) : (
        <Empty title="No assets yet.">
          Generate a video from a prompt or reference images. Saved images and videos are shared across Growth
          and Design.
        </Empty>
      )}
    </Section>
  )
}
