import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { buffer as readBytes, text as readText } from 'node:stream/consumers'
import { onTestFinished } from 'vitest'

/** What the model does next: it writes, calls tools, or both. A text in pieces comes in as many events. */
export interface ScriptedReply {
  text?: string | readonly string[]
  calls?: readonly [name: string, args: object | string][]
  /** Its reasoning, which the server wants back with the results of the calls. */
  thoughts?: string
  finish?: string
}

const MAX_DESCRIPTION_LENGTH = 1024
/** In the schema of a tool, these can't become a part of a grammar. */
const NO_GRAMMAR = /"pattern":"[^"]*(?:\\\\[dsw]|\(\?)|"additionalProperties":\{\}/
const CHARACTERS_PER_TOKEN = 4

/** Writes a reply of its own form, or none at all. */
export type RawReply = (response: ServerResponse) => void

interface AskedMessage {
  role: string
  content: string
  tool_calls?: { id: string; function: { name: string; arguments: string } }[]
  reasoning_content?: string
}

interface AskedOfModel {
  path: string
  authorization: string | undefined
  body: {
    model: string
    /** The content of a question with pictures is a list of parts. */
    messages: AskedMessage[]
    tools?: { function: { name: string; description: string } }[]
    tool_choice?: string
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
  /** What the model has thought, once it has. */
  private readonly thoughts = new Set<string>()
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
    const text = await readText(request)
    const body = JSON.parse(text) as AskedOfModel['body']
    this.asked.push({ path, authorization: headers.authorization, body })
    const fault = this.faultOf(body)
    if (fault) return void response.writeHead(400).end(JSON.stringify({ error: { message: fault } }))
    const reply = this.script[0]!
    if (this.script.length > 1) this.script = this.script.slice(1)
    if (typeof reply === 'function') return reply(response)
    if (reply.thoughts) this.thoughts.add(reply.thoughts)
    writeReply(response, reply, Math.ceil(text.length / CHARACTERS_PER_TOKEN))
  }

  /** What one or another of the real servers refuses. */
  private faultOf({ messages, tools = [] }: AskedOfModel['body']): string | undefined {
    const long = tools.find(({ function: { description } }) => description.length > MAX_DESCRIPTION_LENGTH)
    if (long) return `The description of ${long.function.name} is no valid one`
    if (NO_GRAMMAR.test(JSON.stringify(tools))) return 'Failed to parse the grammar of a tool'
    const calls = messages.flatMap((message) => message.tool_calls ?? [])
    if (new Set(calls.map(({ id }) => id)).size < calls.length) return 'Two calls have the same id'
    if (calls.some(({ function: { name, arguments: args } }) => !/^[\w-]+$/.test(name) || !args.startsWith('{'))) {
      return 'A call has no valid name or arguments'
    }
    for (const { role, content, tool_calls: called, reasoning_content: thought = '-' } of messages) {
      if (role === 'assistant' && !content && !called) return 'An answer is empty'
      if (called && this.thoughts.size > 0 && !this.thoughts.has(thought)) return 'The reasoning_content is missing'
    }
    return undefined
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

function writeReply(response: ServerResponse, reply: ScriptedReply, tokensRead: number): void {
  const { text = [], calls = [], thoughts, finish } = reply
  response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  for (const part of thoughts?.split(/(?<= )/) ?? []) response.write(modelEvent({ reasoning_content: part }))
  for (const content of typeof text === 'string' ? [text] : text) response.write(modelEvent({ content }))
  for (const [index, [name, args]] of calls.entries()) {
    const call = { name, arguments: typeof args === 'string' ? args : JSON.stringify(args) }
    response.write(modelEvent({ tool_calls: [{ index, id: `call_${index}`, type: 'function', function: call }] }))
  }
  response.write(modelEvent({}, { finish_reason: finish ?? (calls.length > 0 ? 'tool_calls' : 'stop') }))
  const usage = { prompt_tokens: tokensRead, completion_tokens: 20 }
  response.write(`data: ${JSON.stringify({ choices: [], usage })}\n\n`)
  response.end('data: [DONE]\n\n')
}
