/*
 * Runs each JSON task it receives and posts back the result.
 */
import { parentPort } from 'node:worker_threads'
import { runJsonTask, type JsonTask } from './jsonTexts.ts'

parentPort!.on('message', (task: JsonTask) => {
  const result = runJsonTask(task)
  parentPort!.postMessage(result, result.texts)
})
