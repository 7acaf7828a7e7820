import type { AgentStreamEvent } from '#packages/core/agent/AgentStreamEvent.ts'
import { sampleRequest, sampleTurn, TURN_ID } from '#packages/core/agent/samples.testing.ts'

/** The frames of a short answer, in which the third piece of text replaces the first two. */
export function sampleFrames(request = sampleRequest()): AgentStreamEvent[] {
  const turnId = TURN_ID
  return [
    { sequence: 1, turnId, type: 'accepted' },
    { sequence: 2, type: 'tool_started', toolName: 'calculate_summary' },
    { sequence: 3, type: 'tool_finished', toolName: 'calculate_summary', state: 'succeeded' },
    { sequence: 4, type: 'answer_delta', text: '涨', deltaSeq: 1 },
    { sequence: 5, type: 'answer_delta', text: '📈', deltaSeq: 2 },
    { sequence: 6, type: 'answer_ready' },
    { sequence: 7, turnId, type: 'completed', turn: sampleTurn(request) },
  ]
}

export function frameText(event: object): string {
  return `data: ${JSON.stringify(event)}\r\n\r\n`
}

/** A stream that sends the texts and then ends, breaks off like a lost line, or stays open. */
export function streamOf(texts: (string | Uint8Array)[], { breaks = false, staysOpen = false } = {}): Response {
  const body = new ReadableStream({
    async start(controller) {
      const encoder = new TextEncoder()
      for (const text of texts) controller.enqueue(typeof text === 'string' ? encoder.encode(text) : text)
      if (staysOpen) return
      // What was sent is still read before the break is noticed.
      await new Promise((resolve) => setTimeout(resolve))
      if (breaks) controller.error(new TypeError('The line is cut.'))
      else controller.close()
    },
  })
  return new Response(body, { headers: { 'Content-Type': 'text/event-stream; charset=utf-8' } })
}
