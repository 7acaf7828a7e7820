// What a request says beside the rest of it, and what nothing has come of.
import type { Answering } from '#local-services/operations/agent/answerer/Answering.ts'
import { withIndicatorNames } from './spokenIndicators.ts'
import { withoutAnalyses } from './analysesInRequest.ts'
import { indicatorsNamedIn, withoutParameterNames } from './indicatorsInRequest.ts'
import { listedInstrumentsIn } from './instrumentsInRequest.ts'
import { looksIn } from './looks.ts'

/**
 * Compares a request with what it has led to, so that no handler has to keep account of what it reads. `done` holds the
 * changes and the text that came of it. Only what is surely a detail counts: a color, an indicator, an instrument.
 */
export function leftOutOf(answering: Answering, text: string, done: string): string[] {
  const { indicators } = answering.reading.request
  const looks = looksIn(text).filter(
    ({ look }) => !Object.values(look).some((value) => done.includes(JSON.stringify(value))),
  )
  // In other requests, such words may mean a type of chart, an analysis or a timeframe.
  const isAboutIndicators = done.includes('"kind":"indicator"')
  const named = isAboutIndicators ? indicatorsNamedIn(withoutParameterNames(withIndicatorNames(text)), indicators) : []
  const ids = named.filter((id) => !done.includes(id))
  const instruments = listedInstrumentsIn(answering, withoutAnalyses(text)).flatMap((id) => {
    const { displaySymbol = '' } = answering.instrument(id) ?? {}
    const isKnown = done.includes(id) || done.includes(displaySymbol) || isOnChart(answering, id)
    return isKnown ? [] : displaySymbol
  })
  return [...new Set([...looks.map(({ word }) => word), ...ids, ...instruments])]
}

function isOnChart({ reading: { request } }: Answering, id: string): boolean {
  return [request.context, ...(request.layout?.panes ?? [])].some((chart) => chart?.instrumentId === id)
}
