import { parentPort } from 'node:worker_threads'
import { readScreenshot, type ScreenshotRequest } from './readScreenshot.ts'

parentPort!.on('message', (request: ScreenshotRequest) => {
  // oxlint-disable-next-line unicorn/require-post-message-target-origin -- A thread's port has no origin.
  void readScreenshot(request).then((reply) => parentPort!.postMessage(reply))
})
