import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { spokenNamesOf, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import type { Meaning } from './knownWords.ts'
import { WordIndex } from './WordIndex.ts'

const known = new WeakMap<Catalogue, WordIndex<Meaning>>()

/** What instruments are called: by name, symbol and code. Names that several share are left out. */
export function instrumentNamesOf(catalogue: Catalogue): WordIndex<Meaning> {
  let index = known.get(catalogue)
  if (!index) {
    index = new WordIndex()
    for (const name of namesOf(catalogue)) {
      const matches = matchName(catalogue, name)
      // Who says "gold" and no more means its price, and no fund or contract.
      const spot = matches.filter(({ productKind }) => productKind === 'commodity-spot')
      const [instrument, ...others] = spot.length === 1 ? spot : matches
      if (!instrument || others.length > 0) continue
      const meaning = { role: 'instrument' as const, value: instrument.instrumentId }
      for (const spelling of new Set([name.toLowerCase(), simplifiedText(name).toLowerCase()]))
        index.add(spelling, meaning)
    }
    known.set(catalogue, index)
  }
  return index
}

/** A single character and two Latin letters may be anything. */
const TELLING = /^(?:[^a-z]{2}|.{3,})/i

/** "Lanchuan" for Lanchuan Spirits, 岚川 for 岚川酒业, and "gold" for "Gold Spot". */
function partsOf({ names, productKind }: Instrument): string[] {
  if (productKind === 'commodity-spot') return [names.zh.replace('现货', ''), names.en.replace(' Spot', '')]
  if (productKind !== 'stock') return []
  const [first = ''] = names.en.split(' ')
  return [names.zh.slice(0, 2), ...(first.length > 4 ? [first] : [])]
}

function namesOf({ instruments }: Catalogue): Set<string> {
  const names = instruments.flatMap((instrument) => [
    ...spokenNamesOf(instrument),
    instrument.displaySymbol,
    ...instrument.aliases,
    ...partsOf(instrument),
  ])
  return new Set(names.filter((name) => TELLING.test(name)))
}
