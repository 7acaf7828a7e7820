// Every topic's own example, asked beside instruments that have little or nothing to tell, in whichever edition runs it.
import { AgentClient, CHART_DISPLAY, chartOf, question } from '#local-services/operations/agent/agent.testing.ts'
import { TestServices } from '#local-services/services.testing.ts'
import { turnActions } from '#packages/core/agent/actions/planTurn.ts'
import type { Turn } from '#packages/core/agent/Turn.ts'
import { comparisonTopic } from '#local-services/operations/agent/answerer/instrument/instrumentTopics.ts'
import { UNCLEAR } from '#local-services/operations/agent/answerer/question/names/namesInQuestion.ts'
import { isAboutMarket, TOPICS } from './topics.ts'

/**
 * One case for faultsOfEveryTopic: the chart that is open, the moment at which everything is
 * asked, and perhaps a name put before each question. With a name, the answer should be about that
 * name and no longer about the chart, which is what most of the checks below rest on.
 */
interface Situation {
  name: string
  symbol: string
  at: string
  /** What stands before the question. */
  named?: string
}

/**
 * Each time carries its own UTC offset, so Date.parse gives the same instant wherever the test
 * runs.
 */
const SITUATIONS: readonly Situation[] = [
  { name: 'an unlisted name', symbol: '600519.SH', at: '2026-03-06T14:10+08:00', named: 'Tesla' },
  { name: 'a suspended share', symbol: '600666.SH', at: '2026-03-06T14:10+08:00' },
  { name: 'a share on its first day', symbol: '688602.SH', at: '2026-02-10T14:10+08:00' },
  { name: 'an expired contract', symbol: 'CU9999.SHF', at: '2026-03-06T14:10+08:00', named: 'CU2512' },
  { name: 'a US share', symbol: 'AAPL', at: '2026-03-06T11:10-05:00' },
]

/** Returns what is wrong with the answers, in words. */
export async function faultsOfEveryTopic(): Promise<string[]> {
  const services = await TestServices.open()
  const faults: string[] = []
  for (const situation of SITUATIONS) {
    services.clock.set({ startMs: Date.parse(situation.at), speed: 0 })
    // Each situation registers its own account, so nothing asked in one is an earlier turn in the
    // next.
    const agent = new AgentClient(services, await services.register())
    const context = chartOf(services, situation.symbol)
    const catalogue = services.operations.catalogue()
    const shown = catalogue.findBySymbol(situation.symbol)!
    // Several topics may offer the same follow-up. The set has each asked once per situation.
    const offered = new Set<string>()
    for (const topic of TOPICS) {
      // Without a name, filter(Boolean) leaves the example alone. With one, it reads "Tesla · "
      // and then the example.
      const asked = [situation.named, topic.example.en].filter(Boolean).join(' · ')
      const turn = await agent.answer(question({ question: asked, origin: 'follow_up', context }))
      const { interpretation } = turn.answer
      const fault = (text: string) => faults.push(`${situation.name}, "${asked}": ${text}`)
      // Topics about the market as a whole have no instrument to swap, and a comparison may
      // rightly tell of the chart as well, so neither has to keep silent about it.
      const isAboutOther = situation.named && !isAboutMarket(topic) && topic !== comparisonTopic
      if (isAboutOther && tellsOf(turn).includes(shown.instrumentId)) fault('tells of the chart')
      // Just Tesla has to be answered as unclear. CU2512 is held to the check above alone.
      if (situation.named === 'Tesla' && isAboutOther && !interpretation.startsWith(UNCLEAR.en)) fault(interpretation)
      if (/could not be read/.test(interpretation)) fault(interpretation)
      for (const next of turn.followUps ?? []) offered.add(next)
    }
    // Nobody goes on to an answer that has nothing to tell. The account is a new one, and holds nothing.
    for (const next of offered) {
      const turn = await agent.answer(
        question({ question: next, origin: 'follow_up', context, chartDisplay: CHART_DISPLAY }),
      )
      // That a chart has no trend line is told with its source, too.
      const { interpretation } = turn.answer
      // An answer without a single digit counts as empty. The two phrases catch answers that do
      // hold digits, such as a listing date, but still tell nothing.
      const isEmpty = !/\d/.test(interpretation) || /was only listed on|too few bars/.test(interpretation)
      // A turn that does something, such as changing the chart, is no dead end even when its text
      // has no figure.
      if (isEmpty && turnActions(turn).length === 0) {
        faults.push(`${situation.name}, offers "${next}": ${interpretation}`)
      }
    }
  }
  await services.close()
  return faults
}

function tellsOf({ researchResults = [], analysisEvidence = [] }: Turn): string[] {
  // Not every kind of evidence has quotes, so those without add nothing here.
  const quoted = analysisEvidence.flatMap((evidence) =>
    'quotes' in evidence ? (evidence.quotes as { instrumentId: string }[]) : [],
  )
  return [
    ...researchResults.map(({ target }) => target.instrumentId),
    ...quoted.map(({ instrumentId }) => instrumentId),
  ]
}
