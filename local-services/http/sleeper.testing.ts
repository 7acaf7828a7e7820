// A thread that sleeps until its caller rings the bell of the request, and then replies.
import { parentPort } from 'node:worker_threads'

parentPort!.on('message', (bell: Int32Array) => {
  Atomics.wait(bell, 0, 0)
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- A thread's port has no origin.
  parentPort!.postMessage('awake')
})
