import { parentPort } from 'node:worker_threads'
import { runJsonTask, type JsonTask } from './jsonTexts.ts'

// oxlint-disable-next-line unicorn/require-post-message-target-origin -- A thread's port has no origin.
parentPort!.on('message', (task: JsonTask) => parentPort!.postMessage({ result: runJsonTask(task) }))
