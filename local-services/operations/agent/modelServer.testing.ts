import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer as readBytes, text as readText } from 'node:stream/consumers'
import { onTestFinished } from 'vitest'

/** What the model does next: it writes, calls tools, or both. A text in pieces comes in as many events. */
export interface ScriptedReply {
  text?: string | readonly string[]
  calls?: readonly [name: string, args: object | string][]
  finish?: string
}

/** Writes a reply of its own form, or none at all. */
export type RawReply = (response: ServerResponse) => void

interface AskedOfModel {
  path: string
  authorization: string | undefined
  body: {
    model: string
    /** The content of a question with pictures is a list of parts. */
    messages: { role: string; content: string; tool_calls?: unknown[] }[]
    tools?: { function: { name: string } }[]
    reasoning_effort?: string
  }
}

/**
 * A language model's server on this machine that follows a script, since no real model can run in a test. Each request
 * gets the next reply; after the last one, that one again.
 */
export class TestModelServer {
  /** Every question so far. */
  readonly asked: AskedOfModel[] = []
  /** The fields of every recording so far. */
  readonly heard: Record<string, string | Buffer>[] = []
  /** What it understands of any recording. */
  speech = 'Hello.'
  private script: readonly (ScriptedReply | RawReply)[] = [{ text: 'Fine.' }]
  private readonly server = createServer((request, response) => void this.answer(request, response))

  static async open(): Promise<TestModelServer> {
    const model = new TestModelServer()
    await new Promise<void>((resolve) => model.server.listen(0, '127.0.0.1', resolve))
    return model
  }

  get url(): URL {
    return new URL(`http://127.0.0.1:${(this.server.address() as AddressInfo).port}/v1`)
  }

  follow(...script: (ScriptedReply | RawReply)[]): void {
    this.script = script
  }

  close(): void {
    this.server.closeAllConnections()
    this.server.close()
  }

  private async hear(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const type = { 'Content-Type': request.headers['content-type'] ?? '' }
    const form = await new Response(await readBytes(request), { headers: type }).formData()
    const fields = [...form].map(async ([name, value]) => {
      return [name, typeof value === 'string' ? value : Buffer.from(await value.arrayBuffer())] as const
    })
    this.heard.push(Object.fromEntries(await Promise.all(fields)))
    response.setHeader('Content-Type', 'application/json').end(JSON.stringify({ text: this.speech }))
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { url: path = '', headers } = request
    if (path.endsWith('/audio/transcriptions')) return this.hear(request, response)
    this.asked.push({ path, authorization: headers.authorization, body: JSON.parse(await readText(request)) })
    const reply = this.script[0]!
    if (this.script.length > 1) this.script = this.script.slice(1)
    if (typeof reply === 'function') reply(response)
    else writeReply(response, reply)
  }
}

/** One that closes with the test. */
export async function openModelServer(): Promise<TestModelServer> {
  const model = await TestModelServer.open()
  onTestFinished(() => model.close())
  return model
}

/** One event as most servers write it. */
export function modelEvent(delta: object, rest: object = {}): string {
  return `data: ${JSON.stringify({ choices: [{ index: 0, delta, ...rest }] })}\n\n`
}

function writeReply(response: ServerResponse, { text = [], calls = [], finish }: ScriptedReply): void {
  response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  for (const content of typeof text === 'string' ? [text] : text) response.write(modelEvent({ content }))
  for (const [index, [name, args]] of calls.entries()) {
    const call = { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) }
    response.write(modelEvent({ tool_calls: [{ index, id: `call_${index}`, type: 'function', function: call }] }))
  }
  response.write(modelEvent({}, { finish_reason: finish ?? (calls.length > 0 ? 'tool_calls' : 'stop') }))
  response.write(`data: ${JSON.stringify({ choices: [], usage: { prompt_tokens: 100, completion_tokens: 20 } })}\n\n`)
  response.end('data: [DONE]\n\n')
}
