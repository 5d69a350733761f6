/*
 * Draws the switches and dropdowns that narrow a list of leads. It keeps no state of its own: the
 * current focus and the chosen values come in through props, and a pick goes straight out again
 * through onFocus or onChange. The source and field choices are worked out from the leads handed
 * in, so the caller decides how far they reach.
 */
import { FilterBar } from '../../components/FilterBar.tsx'
import { StudioSelect } from '../../components/StudioSelect.tsx'
import { Tabs } from '../../components/Tabs.tsx'
import { type AudienceRecord, audienceTitle } from '../../data/sales.model.ts'
import {
  filterOptions,
  type Lead,
  NO_FOCUS,
  type Pipeline,
  type SalesCategory,
  type SalesFocus,
} from './sales-view.ts'

interface LeadFilterBarProps {
  /** All that the filters could show: a chosen one never empties the others. */
  leads: readonly Lead[]
  pipeline: Pipeline
  audiences: readonly AudienceRecord[]
  categories: readonly SalesCategory[]
  focus: SalesFocus
  /**
   * A picked category is laid over NO_FOCUS, so nothing of the former focus is carried along. A
   * picked subcategory is laid over the current focus and keeps its category.
   */
  onFocus(focus: SalesFocus): void
  /**
   * Asked with the same names onChange reports: "audience", "source", or "f." and the field's id,
   * so a field with the id "size" goes by "f.size".
   */
  chosen(name: string): string
  onChange(name: string, value: string): void
}

const choice = (value: string) => ({ value, label: value })

export function LeadFilterBar(props: LeadFilterBarProps) {
  const { pipeline, categories, focus, onFocus, chosen, onChange } = props
  const options = filterOptions(props.leads, pipeline)
  // With no category in focus, or one that is no longer in the list, this is empty and the second
  // switch isn't drawn.
  const subcategories = categories.find(({ name }) => name === focus.category)?.subcategories ?? []
  // The added first option has an empty value, so going back to "all" reaches onChange as an empty
  // string.
  const filter = (name: string, label: string, all: string, choices: { value: string; label: string }[]) => (
    <StudioSelect
      key={name}
      ariaLabel={label}
      value={chosen(name)}
      options={[{ value: '', label: all }, ...choices]}
      placeholder={all}
      onChange={value => onChange(name, value)}
    />
  )
  return (
    <FilterBar>
      {categories.length > 0 && (
        <Tabs
          look="switch"
          label="Category"
          tabs={[{ value: '', label: 'All' }, ...categories.map(({ name }) => choice(name))]}
          value={focus.category}
          onChange={category => onFocus({ ...NO_FOCUS, category })}
        />
      )}
      {subcategories.length > 0 && (
        <Tabs
          look="switch"
          label="Subcategory"
          tabs={[{ value: '', label: `All ${focus.category}` }, ...subcategories.map(choice)]}
          value={focus.subcategory}
          onChange={subcategory => onFocus({ ...focus, subcategory })}
        />
      )}
      {filter(
        'audience',
        'Audience',
        'All audiences',
        props.audiences.map(audience => ({ value: audience.id, label: audienceTitle(audience) })),
      )}
      {filter('source', 'Source', 'All sources', options.sources.map(choice))}
      {pipeline.fields
        .filter(({ type }) => type === 'text')
        .map(({ id, name }) =>
          filter(`f.${id}`, name, `All ${name}`, (options.fields[id] ?? []).map(choice)),
        )}
    </FilterBar>
  )
}
