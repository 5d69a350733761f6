// Takes one design turn in a process of its own, and ends that process at the given moment.
import { scriptedAuthor } from '../testing/author.ts'
import { openStudioIn } from '../testing/studio.ts'

const [root, projectId, at] = process.argv.slice(2) as [string, string, string]
let moments = 0
/** Everything that the turn tells or asks for is a moment. */
const moment = (name: string) => {
  process.stdout.write(`${name}\n`)
  if (++moments === Number(at)) process.kill(process.pid, 'SIGKILL')
}

const { runAuthor } = scriptedAuthor({
  during: () => moment('author'),
  files: { 'screens/Home.tsx': 'export default () => <h1>Second</h1>' },
})
const { studio } = openStudioIn(root, {
  async runAuthor(input, run) {
    const result = await runAuthor(input, run)
    moment('written')
    return result
  },
  execute() {
    moment('render')
    return {}
  },
})
await studio.generate({ requestId: 'a', projectId, instruction: 'Second' }, event =>
  moment(event.type === 'workspace-status' ? event.phase : event.type),
)
process.exit()
