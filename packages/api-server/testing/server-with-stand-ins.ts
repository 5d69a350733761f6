// A test server in a process of its own: <folder> <address of fal> <address of Zernio>
import { FAL } from '../integrations/fal/ask-fal.ts'
import { startTestServer } from './test-server.ts'

const [folder = '', fal = '', zernioAddress = ''] = process.argv.slice(2)
const server = await startTestServer({
  folder,
  fal: { ...FAL, queue: fal, rest: fal, api: fal, askSeconds: 0.05 },
  zernioAddress,
})
console.log(`ready ${server.address} ${await server.signIn('ada@example.com')}`)
