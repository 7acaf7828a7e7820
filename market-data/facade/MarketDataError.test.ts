/*
 * Checks how unlike failures become one coded error with a translated message, and how instruments
 * are sorted into families. The first table sends its failures through toMarketDataError and hands
 * the result to getErrorDetail, so one row tests both the mapping and the advice to retry.
 */
import { expect, test } from 'vitest'
import { t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import { MarketInstrumentResolutionError } from '#market-data/instruments/resolveInstrument.ts'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { classifyAssetFamily } from './classifyAssetFamily.ts'
import { getErrorDetail, marketDataErrorMessage, toMarketDataError } from './MarketDataError.ts'

const SHARE = { code: '600012', name: 'Quarry Hill', market: 'SH', type: 'stock' } as const
const http = (status: number, code?: string, message = '') => new HttpError(message, { status, code })

// A row with plain text, such as 'No such bars', relies on t returning an unknown key unchanged.
// The bare { code: 'rate_limited' } ends as NETWORK_ERROR, since a code counts only beside a
// numeric status.
test.each([
  [new MarketInstrumentResolutionError('X', 'ambiguous'), 'SYMBOL_NOT_FOUND', 'dataUi.market.notInCatalog'],
  [
    new MarketInstrumentResolutionError('X', 'unsupported'),
    'UNSUPPORTED_SYMBOL',
    'dataUi.market.delistedOrUnsupported',
  ],
  [http(422), 'UNSUPPORTED_DATA', 'dataUi.market.dataUnsupported'],
  [http(400, 'unsupported_timeframe', 'No such bars'), 'UNSUPPORTED_TIMEFRAME', 'No such bars'],
  [http(503, 'HTTP_ERROR', 'The Roll Map is missing'), 'KLINE_WARMING', 'dataUi.market.continuousMappingWarming'],
  [http(503, 'HTTP_ERROR', 'Down'), 'SERVER_ERROR', 'dataUi.market.serverUnavailable'],
  [http(401, 'DATA_KLINE_LOGIN_REQUIRED'), 'AUTH_REQUIRED', 'dataUi.errors.authRequired'],
  [http(401), 'AUTH_REQUIRED', 'dataUi.market.sessionExpired'],
  [{ code: 'rate_limited' }, 'NETWORK_ERROR', 'fallback'],
  [null, 'NETWORK_ERROR', 'fallback'],
])('%s becomes %s', (failure, code, key) => {
  const error = toMarketDataError(failure, 'fallback')
  expect(error).toMatchObject({ code, message: t(key) })
  const passes = ['KLINE_WARMING', 'SERVER_ERROR', 'NETWORK_ERROR'].includes(code)
  expect(getErrorDetail(error)).toEqual({ code, message: t(key), isRetryable: passes })
})

test('a message names the instrument, or reads well without a name', async () => {
  await speak('en')
  expect(marketDataErrorMessage('PERMISSION_DENIED', '1d', SHARE)).toBe(
    'Your account has no access to market data for Quarry Hill',
  )
  // The text holds a name, which t(key) alone would not fill in, so this 403 could not be a row
  // above.
  expect(toMarketDataError(http(403), '').message).toBe('Your account has no access to market data for this instrument')
  // An unknown code falls through to the instrument's own reason: SHARE supports 1d but not 12h.
  expect(marketDataErrorMessage('UNHEARD_OF', '12h', SHARE)).toBe(t('residualUi.dataAccess.timeframeUnsupported'))
})

// Other fields can outweigh assetType: a stock of kind cme-futures is a commodity. A symbol alone
// can be enough, in lower case too.
test.each([
  [{ assetType: 'futures', market: 'FUT' }, 'us'],
  [{ assetType: 'futures', market: 'FX', symbol: 'XAU/USD' }, 'commodity'],
  [{ assetType: 'stock', kind: 'cme-futures' }, 'commodity'],
  [{ market: 'hk' }, 'us'],
  [{ symbol: 'eur/usd' }, 'forex'],
  [{ symbol: 'BTCUSDT' }, 'crypto'],
  [{}, 'unknown'],
])('%j is of the family %s', (instrument, family) => {
  expect(classifyAssetFamily(instrument)).toBe(family)
})
