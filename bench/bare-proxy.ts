// What any application between a page and its server costs at least: HTTP/2 with TLS on one side, piped to the other.
import { Worker } from 'node:worker_threads'
import { createCertificate } from '../packages/desktop-platform/schemes/certificate.ts'

/** In a thread of its own, as the application is a process of its own. Plain JavaScript, which needs no bundle. */
const PROXY = `
const { parentPort, workerData } = require('node:worker_threads')
const http = require('node:http')
const agent = new http.Agent({ keepAlive: true })
const WINDOW = 8 * 1024 * 1024
const proxy = require('node:http2').createSecureServer({ ...workerData.certificate, settings: { initialWindowSize: WINDOW } })
proxy.on('session', session => session.setLocalWindowSize(WINDOW))
proxy.on('stream', (stream, { ':path': path, ':method': method }) => {
  const forwarded = http.request(workerData.address + path, { method, agent }, answer => {
    stream.respond({ ':status': answer.statusCode, 'content-type': answer.headers['content-type'] ?? 'text/plain' })
    answer.pipe(stream)
  })
  stream.pipe(forwarded)
})
proxy.listen(0, '127.0.0.1', () => parentPort.postMessage(proxy.address().port))
`

export async function startBareProxy(address: string) {
  const worker = new Worker(PROXY, { eval: true, workerData: { address, certificate: createCertificate() } })
  const port = await new Promise<number>(ready => worker.once('message', ready))
  return { address: `https://127.0.0.1:${port}`, close: () => worker.terminate() }
}
