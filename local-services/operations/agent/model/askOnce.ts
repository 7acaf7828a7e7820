import { Failure } from '#local-services/operations/api/failures.ts'
import { AnswerText } from './AnswerText.ts'
import type { ModelMessage, ModelServer } from './server/ModelServer.ts'
import { bytesOf, MAX_INPUT_BYTES } from './talk.ts'

interface SingleRequest {
  model: string
  /** What is to be done with the text. */
  rules: string
  text: string
  signal: AbortSignal
}

/**
 * Puts one request to a language model, outside any conversation and without tools. It returns the answer's text, without
 * the marks that only the service may set. A `Failure` that it throws is meant for the user.
 */
export async function askOnce(server: ModelServer, { model, rules, text, signal }: SingleRequest): Promise<string> {
  const messages: ModelMessage[] = [
    { role: 'system', content: rules },
    { role: 'user', content: text },
  ]
  const bytes = messages.reduce((sum, message) => sum + bytesOf(message), 0)
  if (bytes > MAX_INPUT_BYTES) throw new Failure('CHART_AGENT_MODEL_INPUT_BUDGET')
  let answer = ''
  const clean = new AnswerText((piece) => void (answer += piece))
  const reply = await server.ask({ model, messages }, { signal })
  // Whoever asks takes the text for the whole, and has no place to say otherwise.
  if (reply.isCutOff) throw new Failure('CHART_AGENT_MODEL_UNAVAILABLE')
  clean.add(reply.text)
  clean.end()
  return answer.trim()
}
