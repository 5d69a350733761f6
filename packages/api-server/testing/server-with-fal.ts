// A test server in a process of its own, which a test may kill at any moment: <folder> <address of fal>
import { FAL } from '../integrations/fal/ask-fal.ts'
import { startTestServer } from './test-server.ts'

const [folder = '', fal = ''] = process.argv.slice(2)
const server = await startTestServer({
  folder,
  fal: { ...FAL, queue: fal, rest: fal, api: fal, askSeconds: 0.05 },
})
console.log(`ready ${server.address} ${await server.signIn('ada@example.com')}`)
