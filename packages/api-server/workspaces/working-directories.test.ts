import { expect, it } from 'vitest'
import { founderAtWork } from '../testing/founder-at-work.ts'

it('keeps the list of working folders, one change at a time', async () => {
  const { founder, workspaceSlug, close } = await founderAtWork()
  const change = async (how: 'add' | 'remove' | 'prefer', folder: string) => {
    await founder.changeWorkingDirectories({ workspaceSlug, change: how, folder })
    return (await founder.getWorkspace({ slug: workspaceSlug })).workingDirectories
  }
  expect(await change('add', ' /code/shop ')).toEqual(['/code/shop'])
  expect(await change('add', 'C:\\code\\api')).toEqual(['/code/shop', 'C:\\code\\api'])
  expect(await change('add', '/code/shop')).toEqual(['/code/shop', 'C:\\code\\api'])
  expect(await change('prefer', 'C:\\code\\api')).toEqual(['C:\\code\\api', '/code/shop'])
  expect(await change('prefer', '/gone')).toEqual(['C:\\code\\api', '/code/shop'])
  expect(await change('remove', 'C:\\code\\api')).toEqual(['/code/shop'])
  await expect(change('add', 'code/shop')).rejects.toThrow(/whole path/)
  await close()
})
