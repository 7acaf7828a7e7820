import { testEngine } from '#pine/samples/runScript.testing.ts'
import type { ScriptWorkerReply } from './scriptMessages.ts'
import { ScriptWorker } from './ScriptWorker.ts'

/** The real worker's logic behind a channel that copies as a real one does, but answers only when told to. */
export class FakeScriptWorker extends EventTarget {
  isTerminated = false
  private request: unknown
  private isLoaded = false
  private readonly logic = new ScriptWorker((reply) => this.send(reply), testEngine)

  get isAsked(): boolean {
    return !this.isTerminated && this.request !== undefined
  }

  postMessage(request: unknown): void {
    this.request = structuredClone(request)
    if (!this.isLoaded) this.send({ type: 'loaded' })
    this.isLoaded = true
  }

  terminate(): void {
    this.isTerminated = true
  }

  answer(): void {
    const { request } = this
    this.request = undefined
    this.logic.receive(request)
  }

  crash(): void {
    this.dispatchEvent(Object.assign(new Event('error'), { message: 'out of memory' }))
  }

  private send(reply: ScriptWorkerReply): void {
    this.dispatchEvent(new MessageEvent('message', { data: structuredClone(reply) }))
  }
}

/** A real worker would fetch the engine file by file from the test's server, and that counts against a run's 15 s. */
export class AnsweringWorker extends FakeScriptWorker {
  override postMessage(request: unknown): void {
    super.postMessage(request)
    queueMicrotask(() => this.isAsked && this.answer())
  }
}
