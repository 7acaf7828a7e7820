/*
 * Shows a modal notice built from the service's message and the parsed payload. The connections
 * are sorted by age, and the helpers below turn each into a client label and a duration. The
 * helpers are no components and can't call hooks, so they receive `t` from the dialog. Missing
 * fields fall back step by step, in a cell down to a dash.
 */
import type { Translate } from '#app/i18n/i18n.ts'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { useBodyScrollLock } from '#app/kit/focus/lockBodyScroll.ts'
import { useFocusTrap } from '#app/kit/focus/useFocusTrap.ts'
import type { HeldConnection } from '#market-data/live/parseConnectionLimitInfo.ts'
import type { ConnectionLimitNotice } from './connectionLimit.ts'
import './ConnectionLimitDialog.css'

/**
 * A `Map` finds only its own keys. In a plain object, a client called "constructor" would hit an
 * inherited member.
 */
const CLIENT_LABELS = new Map([
  ['web', 'marketIntel.connectionLimit.clients.web'],
  ['desktop', 'marketIntel.connectionLimit.clients.desktop'],
  ['mobile', 'marketIntel.connectionLimit.clients.mobile'],
])

/** How the service writes a duration: "42s", "3m7s", "1h5m". */
const SERVICE_DURATION = /^(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)s)?$/

/** Lists the windows that hold the account's live connections. The only way on is to reload. */
export function ConnectionLimitDialog({ detail, payload }: ConnectionLimitNotice) {
  const { t } = useI18n()
  // The focus trap and the scroll lock have no switch here. They hold for as long as the dialog is
  // mounted.
  const cardRef = useFocusTrap({ enabled: true })
  useBodyScrollLock(true)
  // A connection without a time counts as the latest and goes last. Times of 500, none and 200
  // come out as 200, 500, none.
  const sinceMs = ({ connectedAtMs }: HeldConnection) => connectedAtMs ?? Number.MAX_SAFE_INTEGER
  // `toSorted` returns a copy, so the payload that came in as a prop keeps its order.
  const connections = (payload?.connections ?? []).toSorted((a, b) => sinceMs(a) - sinceMs(b))
  return (
    <div className="market-connection-limit">
      <div
        ref={cardRef}
        className="market-connection-limit__card"
        role="alertdialog"
        aria-modal
        aria-labelledby="market-connection-limit-title"
        aria-describedby="market-connection-limit-description"
        tabIndex={-1}
      >
        <h2 id="market-connection-limit-title">{t('marketIntel.connectionLimit.title')}</h2>
        <p id="market-connection-limit-description">
          {payload?.limit === undefined
            ? detail || t('marketIntel.connectionLimit.message')
            : t('marketIntel.connectionLimit.messageWithLimit', { limit: payload.limit })}
        </p>
        {connections.length > 0 && (
          <table>
            <thead>
              <tr>
                <th>{t('marketIntel.connectionLimit.client')}</th>
                <th>IP</th>
                <th>{t('marketIntel.connectionLimit.connected')}</th>
              </tr>
            </thead>
            <tbody>
              {connections.map((connection, index) => (
                <tr key={connection.connectionId ?? `${connection.clientIp}:${index}`}>
                  <td>{labelClient(connection, t)}</td>
                  <td>{connection.clientIp ?? '-'}</td>
                  <td>{formatConnectedDuration(connection, t)}</td>
                </tr>
              ))}
            </tbody>
          </table>
        )}
        <Button variant="primary" size="lg" onClick={() => location.reload()}>
          {t('marketIntel.connectionLimit.reconnect')}
        </Button>
      </div>
    </div>
  )
}

function labelClient({ client = '' }: HeldConnection, t: Translate): string {
  // A client that the table does not know appears under the name the service gave it, and an empty
  // one as a dash.
  const key = CLIENT_LABELS.get(client)
  return key ? t(key) : client || '-'
}

/**
 * The default of -1 marks a missing number, so 0 still counts as a real duration. The number wins
 * over the text when both are there.
 */
function formatConnectedDuration({ connectedForMs = -1, connectedFor }: HeldConnection, t: Translate): string {
  if (connectedForMs >= 0) return formatSeconds(Math.floor(connectedForMs / 1000), t)
  if (!connectedFor) return '-'
  // Groups that did not take part are undefined and become 0: "1h5m" gives 1 * 3600 + 5 * 60 + 0 =
  // 3900 seconds. Text in another form matches nothing, leaves `text` undefined and is shown as it
  // came.
  const [text, hours = 0, minutes = 0, seconds = 0] = SERVICE_DURATION.exec(connectedFor) ?? []
  return text ? formatSeconds(Number(hours) * 3600 + Number(minutes) * 60 + Number(seconds), t) : connectedFor
}

/**
 * Rounds down and drops the smaller unit: 59 stays 59 seconds, 187 becomes 3 minutes, and 3900
 * makes 65 minutes, shown as 1 hour 5 minutes.
 */
function formatSeconds(seconds: number, t: Translate): string {
  const minutes = Math.floor(seconds / 60)
  if (minutes === 0) return t('marketIntel.connectionLimit.duration.seconds', { n: seconds })
  if (minutes < 60) return t('marketIntel.connectionLimit.duration.minutes', { n: minutes })
  return t('marketIntel.connectionLimit.duration.hoursMinutes', { h: Math.floor(minutes / 60), m: minutes % 60 })
}
