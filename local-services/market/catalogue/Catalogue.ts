/*
 * Holds the instruments that exist on one day and finds them by identifier, symbol or asset class.
 * The instruments that do not depend on the day are made once and shared by all catalogues, while
 * new shares and dated contracts are made anew for each. The identifier index is built at once,
 * the other two on first use. None is refreshed, so another day needs another catalogue.
 */
import type { Day } from '#packages/core/markets/zones/days.ts'
import { establishedAShares, newAShares } from './aShares.ts'
import { globalMarkets } from './globalMarkets.ts'
import type { Instrument } from './Instrument.ts'
import { continuousFutures, datedFutures, expiredContract } from './mainlandFutures.ts'
import { mainlandIndicesAndFunds } from './mainlandIndicesAndFunds.ts'
import { overseasStocks } from './overseasStocks.ts'

const HONG_KONG_IN_MAINLAND_FORM = /^(?:cn|hk)\.stock\.hkex\.(\d{5})$/
const DATED_CONTRACT = /^cn\.futures\.[a-z]+\.([a-z]+)(\d{4})$/

let lasting: Instrument[] | undefined

/** The instruments of one day: shares are listed and contracts expire as time goes on. */
export class Catalogue {
  readonly instruments: readonly Instrument[]
  private readonly byId: ReadonlyMap<string, Instrument>
  private bySymbol: ReadonlyMap<string, Instrument> | undefined
  private readonly byClass = new Map<string, readonly Instrument[]>()

  constructor(readonly day: Day) {
    lasting ??= [
      ...establishedAShares(),
      ...mainlandIndicesAndFunds(),
      ...overseasStocks(),
      ...globalMarkets(),
      ...continuousFutures(),
    ]
    // newAShares returns the whole month's listing, so on the 5th it includes a share planned for
    // the 10th; this filter holds it back until its day.
    this.instruments = [...lasting, ...newAShares(day), ...datedFutures(day)].filter(
      ({ listedDay }) => listedDay <= day,
    )
    this.byId = new Map(this.instruments.map((instrument) => [instrument.instrumentId, instrument]))
  }

  /** Also finds Hong Kong shares by their older identifiers, and contracts that have expired. */
  find(instrumentId: string): Instrument | undefined {
    // The pattern is lower-case and anchored, so trimming and lower-casing come first:
    // CN.Stock.HKEX.00700 becomes global.hk-stock.infoway.00700-hk.
    const id = instrumentId.trim().toLowerCase().replace(HONG_KONG_IN_MAINLAND_FORM, 'global.hk-stock.infoway.$1-hk')
    return this.byId.get(id) ?? this.findExpired(id)
  }

  ofClass(assetClass: string): readonly Instrument[] {
    let members = this.byClass.get(assetClass)
    if (!members) {
      members = this.instruments.filter((instrument) => instrument.assetClass === assetClass)
      this.byClass.set(assetClass, members)
    }
    return members
  }

  /** Takes the display symbol or an alias, in any case. A display symbol goes before another instrument's alias. */
  findBySymbol(symbol: string): Instrument | undefined {
    // Later entries of a Map replace earlier ones, so the display symbols must stay after the
    // aliases.
    this.bySymbol ??= new Map([
      ...this.instruments.flatMap((known) => known.aliases.map((alias) => [alias.toUpperCase(), known] as const)),
      ...this.instruments.map((known) => [known.displaySymbol.toUpperCase(), known] as const),
    ])
    return this.bySymbol.get(symbol.toUpperCase())
  }

  private findExpired(id: string): Instrument | undefined {
    const [, product, digits] = DATED_CONTRACT.exec(id) ?? []
    const contract = product && digits ? expiredContract(product.toUpperCase(), digits, this.day) : undefined
    // The exchange in the identifier is not passed on, so comparing whole identifiers rejects a
    // contract asked for under the wrong one.
    return contract?.instrumentId === id ? contract : undefined
  }
}
