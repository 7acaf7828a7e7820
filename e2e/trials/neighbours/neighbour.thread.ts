import { parentPort } from 'node:worker_threads'
import { measureWaits, type Neighbour } from './measureWaits.ts'

parentPort!.on('message', (neighbour: Neighbour) => {
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- A thread's port has no origin.
  void measureWaits(neighbour).then((waits) => parentPort!.postMessage(waits))
})
