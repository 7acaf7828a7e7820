import { invertGroups } from '#packages/core/records/invertGroups.ts'

/** As written behind the dot of a qualified code. SGE is the Shanghai Gold Exchange. */
export type FuturesExchange = 'SHF' | 'DCE' | 'ZCE' | 'CFX' | 'INE' | 'GFEX' | 'SGE'

const EXCHANGE_BY_SPELLING = invertGroups<FuturesExchange>({
  SHF: ['SHF', 'SHFE'],
  DCE: ['DCE'],
  ZCE: ['ZCE', 'CZCE', 'CZC'],
  CFX: ['CFX', 'CFFEX'],
  INE: ['INE'],
  GFEX: ['GFEX', 'GFE'],
  SGE: ['SGE'],
})

/** Every spelling of every mainland futures exchange. */
export const CN_FUTURES_EXCHANGE_CODES: ReadonlySet<string> = new Set(EXCHANGE_BY_SPELLING.keys())

/** A pattern for the exchanges as they are spelt in front of a contract, as in `SHFE.rb2405`. */
export const LEADING_FUTURES_EXCHANGE = '(?:SHFE|DCE|CZCE|CFFEX|INE|GFEX)'

/** The product table's form of an upper-case exchange; an unknown one stands for itself. */
export function normalizeFuturesExchange(exchange: string): string {
  return EXCHANGE_BY_SPELLING.get(exchange) ?? exchange
}
