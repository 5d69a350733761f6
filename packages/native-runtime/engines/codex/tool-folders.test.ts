import os from 'node:os'
import { expect, it } from 'vitest'
import { toolFolders } from './tool-folders.ts'

const HOME = os.homedir()
const shown = (PATH: string, platform: NodeJS.Platform = 'linux') =>
  toolFolders({ environment: { PATH }, processes: { programs: async () => [] } as never }, platform)

it.each([
  ['.pyenv/shims', ['.pyenv']],
  ['.rbenv/shims', ['.rbenv']],
  ['.volta/bin', ['.volta']],
  ['.asdf/shims', ['.asdf', '.tool-versions']],
  ['.local/share/mise/shims', ['.local/share/mise']],
  ['.nvm/versions/node/v22/bin', ['.nvm/versions/node/v22']],
  // Keys lie beside these.
  ['shims', ['shims']],
  ['.cargo/bin', ['.cargo/bin', '.cargo/lib/node_modules']],
  ['.npm-global/bin', ['.npm-global/bin', '.npm-global/lib/node_modules']],
  ['.local/bin', ['.local/bin', '.local/lib/node_modules']],
  ['.claude/local', ['.claude/local']],
])('shows for ~/%s what its programs need', async (folder, needed) => {
  expect(await shown(`${HOME}/${folder}`)).toEqual(needed.map(place => `${HOME}/${place}`))
})

it('shows on a Mac where the programs lie that those of the system start', async () => {
  expect(await shown('/usr/bin', 'darwin')).toContain('/Library/Developer/CommandLineTools')
  expect(await shown('/usr/bin:/bin')).toEqual(['/usr', '/bin'])
})

it('shows on a Mac the founder’s settings of git, without which no git command starts there', async () => {
  const turn = {
    environment: { PATH: '/usr/bin' },
    processes: { programs: async () => [] } as never,
    foundersGitFiles: [`${HOME}/.gitconfig-work`],
  }
  // Git looks for the first two by itself, and says nothing of one that is empty.
  const files = ['.gitconfig', '.config/git/config', '.gitconfig-work'].map(name => `${HOME}/${name}`)
  expect(await toolFolders(turn, 'darwin')).toEqual(expect.arrayContaining(files))
  expect(await toolFolders(turn, 'linux')).toEqual(['/usr'])
})
