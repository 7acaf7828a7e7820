import { useEffect, useState } from 'react'
import type { SessionTokens } from '#packages/core/wire/accounts.ts'
import { OPERATIONS_HEADERS, OPERATIONS_ROUTES } from '#packages/core/wire/operationsRoutes.ts'
import { ANONYMOUS_INTERVALS, BAR_INTERVALS } from '#packages/core/wire/bars.ts'
import { Actions, Select, Toggle, type SectionProps } from '#showcase/chart/controls/controls.tsx'
import { readSetting, useChoice } from '#showcase/chart/controls/useSetting.ts'
import { requestHistory } from '#showcase/chart/sources/historyRequests.ts'
import { INSTRUMENTS, type ServiceSymbol } from './instruments.ts'
import { ServiceFeed } from './ServiceFeed.ts'

/** The token of whoever is signed in at this origin. */
const TOKEN = await fetch(OPERATIONS_ROUTES.refresh, {
  method: 'POST',
  headers: { [OPERATIONS_HEADERS.clientType]: 'web' },
})
  .then((response) => response.json() as Promise<{ data?: SessionTokens }>)
  .then(
    ({ data }) => data?.token,
    () => undefined,
  )

export function ServiceBars({ chart }: SectionProps) {
  const [isLive, setLive] = useState(readSetting('live') !== 'off')
  const [sendsToken, setSendsToken] = useState(readSetting('token') !== 'off')
  const [status, setStatus] = useState('')
  const token = sendsToken ? TOKEN : undefined
  const symbol = useChoice('symbol', Object.keys(INSTRUMENTS) as ServiceSymbol[])
  const timeframe = useChoice('timeframe', token ? BAR_INTERVALS : ANONYMOUS_INTERVALS)

  useEffect(() => {
    const feed = new ServiceFeed(chart, {
      symbol: symbol.value,
      interval: timeframe.value,
      token,
      isLive,
      onStatus: setStatus,
    })
    return () => feed.dispose()
  }, [chart, symbol.value, timeframe.value, token, isLive])

  return (
    <>
      <Select label="Instrument" choice={symbol} />
      <Select label="Timeframe" choice={timeframe} />
      <Toggle name="live" label="Live" initial apply={setLive} />
      {TOKEN && <Toggle name="token" label="Send the token" initial apply={setSendsToken} />}
      <div className="control-row">
        <output aria-label="Service">{status}</output>
      </div>
      <Actions actions={{ 'Load history': requestHistory }} />
    </>
  )
}
