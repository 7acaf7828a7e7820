import type { Catalogue } from '#local-services/market/catalogue/Catalogue.ts'
import { spokenNamesOf, type Instrument } from '#local-services/market/catalogue/Instrument.ts'
import { matchName } from '#local-services/operations/agent/tools/findInstruments.ts'
import { simplifiedText } from '#packages/core/instruments/simplifiedText.ts'
import type { Meaning } from './knownWords.ts'
import { WordIndex } from './WordIndex.ts'

const known = new WeakMap<Catalogue, InstrumentNames>()

/** What instruments are called: by name, symbol and code. Names that several share are left out. */
export function instrumentNamesOf(catalogue: Catalogue): InstrumentNames {
  let names = known.get(catalogue)
  if (!names) known.set(catalogue, (names = new InstrumentNames(catalogue)))
  return names
}

/** A name is looked up once a text holds it. To look up all of them took a quarter of a second of each day's first answer. */
class InstrumentNames {
  private readonly names = new WordIndex<string>()
  private readonly meanings = new Map<string, Meaning[]>()

  constructor(private readonly catalogue: Catalogue) {
    for (const name of namesOf(catalogue))
      for (const spelling of new Set([name.toLowerCase(), simplifiedText(name).toLowerCase()]))
        this.names.add(spelling, name)
  }

  *at(text: string, start: number): ReturnType<WordIndex<Meaning>['at']> {
    for (const { word, meanings: names } of this.names.at(text, start)) {
      const meanings = names.flatMap((name) => this.meaningOf(name))
      if (meanings.length > 0) yield { word, meanings }
    }
  }

  private meaningOf(name: string): Meaning[] {
    let meaning = this.meanings.get(name)
    if (!meaning) {
      const matches = matchName(this.catalogue, name)
      // Who says "gold" and no more means its price, and no fund or contract.
      const spot = matches.filter(({ productKind }) => productKind === 'commodity-spot')
      const [instrument, ...others] = spot.length === 1 ? spot : matches
      meaning = instrument && others.length === 0 ? [{ role: 'instrument', value: instrument.instrumentId }] : []
      this.meanings.set(name, meaning)
    }
    return meaning
  }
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
