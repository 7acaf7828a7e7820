// Requests for the chart's own analyses, such as ChanLun or the volume profile.
import { findTimeframe } from '#local-services/operations/agent/answerer/timeframesInQuestion.ts'
import { analysesIn, NO_SETTING, partsOfAnalysisIn } from './analysesInRequest.ts'
import { showTimeframe } from './chartRequests.ts'
import { turnsOff } from './verbs.ts'
import type { RequestHandler } from './ClauseRequest.ts'

export const showAnalysis: RequestHandler = async (answering, { text, quote }) => {
  const { wanted, unwanted } = analysesIn(text)
  const isReplaced = wanted.length > 0 && unwanted.length > 0
  // When one analysis replaces another, the words for turning off belong to the replaced one, so
  // they must not close the wanted one too.
  const isClosed = !isReplaced && (wanted.length === 0 || turnsOff(text))
  const closed = isClosed ? [...unwanted, ...wanted] : unwanted
  for (const tool of closed) {
    const parts = partsOfAnalysisIn(text, tool)
    // A doji or a double top can't be hidden alone, and closing all the patterns would take away
    // more than was asked.
    if (parts.includes(NO_SETTING)) return false
    // "Hide the centers of ChanLun" leaves the rest of it.
    const params = Object.fromEntries(parts.map((part) => [part, false]))
    await answering.use('set_research_tool', {
      quote,
      tool,
      ...(parts.length > 0 ? { op: 'configure', params } : { op: 'close' }),
    })
  }
  // A text that names no analysis gets here as well, with both lists empty, and the answer is then
  // false.
  if (isClosed) return closed.length > 0
  // Replaced ones are closed by now, and a part named here still opens its whole analysis.
  for (const tool of wanted) await answering.use('set_research_tool', { quote, op: 'open', tool })
  const { timeframe } = findTimeframe(text) ?? {}
  if (timeframe) await showTimeframe(answering, quote, timeframe)
  return true
}
