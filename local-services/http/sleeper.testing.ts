// A thread that replies after so many milliseconds.
import { parentPort } from 'node:worker_threads'

// oxlint-disable-next-line unicorn/require-post-message-target-origin -- A thread's port has no origin.
parentPort!.on('message', (durationMs: number) => setTimeout(() => parentPort!.postMessage('awake'), durationMs))
