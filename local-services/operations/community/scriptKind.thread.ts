import { parentPort } from 'node:worker_threads'
import { findScriptKind } from './findScriptKind.ts'

// oxlint-disable-next-line unicorn/require-post-message-target-origin -- A thread's port has no origin.
parentPort!.on('message', (code: string) => parentPort!.postMessage(findScriptKind(code)))
