import { StudioSelect } from '../../../components/StudioSelect.tsx'
import type { DesignScreen } from '../design-screen.ts'
import { isDarkMember } from '../project-view.ts'

export function PagesMenu({ screen }: { screen: DesignScreen }) {
  const { pages, visiblePage, locked } = screen
  const options = pages.flatMap(entry =>
    isDarkMember(entry) ||
    pages.find(
      other =>
        other.page &&
        other.page.id === entry.page?.id &&
        other !== entry &&
        pages.indexOf(other) < pages.indexOf(entry),
    )
      ? []
      : [{ value: entry.id, label: entry.page?.name ?? entry.name }],
  )
  const current = options.find(
    ({ value }) =>
      value === visiblePage?.id ||
      (visiblePage?.page && pages.find(({ id }) => id === value)?.page?.id === visiblePage.page.id),
  )
  return (
    <StudioSelect
      ariaLabel="Pages"
      placeholder="Pages"
      value={current?.value ?? ''}
      options={options}
      disabled={locked}
      onChange={id => screen.isLocked() || screen.selectPage(id)}
    />
  )
}
