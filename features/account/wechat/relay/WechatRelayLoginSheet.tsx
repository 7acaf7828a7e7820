/*
 * Creates or resumes a relay, shows it as a QR code or as a button that opens WeChat, and polls
 * until it is confirmed, expires or fails. The sheet mounts one attempt at a time, and a refresh
 * replaces it with a new one, so no state carries over. Within an attempt, openRelay supplies the
 * ticket, and then two hooks work side by side while the phase is waiting: one finds a link into
 * WeChat, the other polls. The ticket is stored while the relay waits and removed at every end, so
 * a reload resumes only a relay that was still open.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { drawQrCode } from '#app/kit/markup/drawQrCode.ts'
import { BottomSheet } from '#app/kit/sheet/BottomSheet.tsx'
import { copyTextToClipboard } from '#app/platform/copyTextToClipboard.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { MINUTE_MS, SECOND_MS } from '#packages/core/markets/zones/days.ts'
import { pollWechatRelayLogin } from '#services/auth/actions/wechatActions.ts'
import { authApi } from '#services/auth/api/authApi.ts'
import { useAppStore } from '#state/workspace/AppStore.ts'
import { relayErrorText } from './relayErrorText.ts'
import { clearRelayTicket, loadRelayTicket, saveRelayTicket, type WechatRelayTicket } from './wechatRelayLogin.ts'

const RELAY_POLL_INTERVAL_MS = 2000
/** Retryable failures in a row. */
const RELAY_RETRY_NOTICE_AFTER = 3
/**
 * Without a link by then, the sheet falls back to the QR code.
 */
const RELAY_LINK_TIMEOUT_MS = 5000
/** A page that is still in view by then has opened nothing. */
const WECHAT_OPEN_CHECK_MS = 2000
/**
 * Leaves the success text in view for a moment before the sheet closes.
 */
const SUCCESS_CLOSE_DELAY_MS = 800
/** It opens from the sign-in dialog, and must lie above it. */
const SHEET_Z_INDEX = 'var(--ks-ds-p-z-system)'

type Phase = 'creating' | 'waiting' | 'success' | 'expired' | 'failed'

interface Relay {
  ticket: WechatRelayTicket
  picture: string
  openedAtMs: number
  /** Made just now. Only such a relay opens WeChat by itself. */
  isFresh: boolean
}

/** The link into WeChat. The state is "none" when there is nothing to open. */
type Link = { state: 'pending' | 'none' } | { state: 'ready'; address: string }

/** Signs a phone in whose browser can't open WeChat itself: another device confirms the QR code. */
export function WechatRelayLoginSheet({ onClose }: { onClose: () => void }) {
  const { t } = useI18n()
  // Serves as the key of RelayAttempt, so raising it throws away the old relay, timers and errors.
  // Only attempt 0 may resume a stored ticket, since a refresh asks for a new code.
  const [attempt, setAttempt] = useState(0)
  // Closing by hand gives the relay up, so its ticket goes too. RelayAttempt gets the bare onClose
  // instead, because finish has removed the ticket by then.
  const close = () => {
    clearRelayTicket()
    onClose()
  }
  return (
    <BottomSheet open title={t('miscUi.wechatRelay.sheetTitle')} layerZIndex={SHEET_Z_INDEX} onClose={close}>
      <RelayAttempt
        key={attempt}
        mayResume={attempt === 0}
        onRefresh={() => setAttempt(attempt + 1)}
        onDone={onClose}
      />
    </BottomSheet>
  )
}

interface RelayAttemptProps {
  /** Goes on with a relay that was shown before the page was loaded anew. */
  mayResume: boolean
  onRefresh: () => void
  onDone: () => void
}

function RelayAttempt({ mayResume, onRefresh, onDone }: RelayAttemptProps) {
  const { t } = useI18n()
  const [phase, setPhase] = useState<Phase>('creating')
  const [relay, setRelay] = useState<Relay>()
  const [error, setError] = useState('')
  const [isFallbackShown, setFallbackShown] = useState(false)
  const isWaiting = phase === 'waiting'
  // Both hooks get the relay only while the phase is waiting. Any end passes undefined, which runs
  // their cleanups and stops the polling.
  const [link, openWechat] = useWechatLink(isWaiting ? relay : undefined, () => setFallbackShown(true))

  // The one way out of an attempt. The ticket goes first, whatever the outcome, and the failure is
  // read only when the next phase is failed.
  const finish = useEffectEvent((next: Phase, failure?: unknown) => {
    clearRelayTicket()
    if (next === 'failed') setError(relayErrorText(failure, t('miscUi.wechatRelay.failed')))
    setPhase(next)
    if (next !== 'success') return
    useAppStore.getState().setAccountModalVisible(false)
    setTimeout(onDone, SUCCESS_CLOSE_DELAY_MS)
  })
  useEffect(() => {
    let isCurrent = true
    void openRelay(mayResume).then(
      (opened) => {
        // A ticket that is stored after the sheet has closed would open it again at the next load.
        if (!isCurrent) return
        saveRelayTicket(opened.ticket)
        setRelay(opened)
        setPhase('waiting')
      },
      (failure) => isCurrent && finish('failed', failure),
    )
    return () => void (isCurrent = false)
  }, [mayResume])
  const { remainingMs, isRetrying } = useRelayWatch(isWaiting ? relay : undefined, finish)

  // A pending link counts as open mode, so the sheet first shows a disabled button and not the QR
  // code. The code appears once the link turns out to be none, or when the fallback is shown.
  const isOpenMode = (isWaiting || phase === 'success') && link.state !== 'none'
  const hasQrArea = !isOpenMode || isFallbackShown
  const waitingText = isRetrying
    ? t('miscUi.wechatRelay.retrying')
    : t('miscUi.wechatRelay.waiting', { time: formatRelayCountdown(remainingMs) })
  return (
    <div className="wechat-qr">
      <p>{t(isOpenMode ? 'miscUi.wechatRelay.openSub' : 'miscUi.wechatRelay.sheetSub')}</p>
      {isOpenMode && isWaiting && (
        <>
          <Button variant="primary" disabled={link.state !== 'ready'} onClick={openWechat}>
            {t(link.state === 'ready' ? 'miscUi.wechatRelay.openWechat' : 'miscUi.wechatRelay.preparing')}
          </Button>
          <p>{t('miscUi.wechatRelay.openHint')}</p>
          {link.state === 'ready' && (
            <Button variant="ghost" aria-expanded={isFallbackShown} onClick={() => setFallbackShown(!isFallbackShown)}>
              {t('miscUi.wechatRelay.fallbackTitle')}
            </Button>
          )}
        </>
      )}
      {hasQrArea && relay && (isWaiting || phase === 'success') && (
        <img src={relay.picture} alt={t('miscUi.wechatRelay.qrAlt')} />
      )}
      {hasQrArea && phase === 'creating' && <p>{t('miscUi.wechatRelay.creating')}</p>}
      {hasQrArea && (phase === 'expired' || phase === 'failed') && (
        <>
          <p role="alert">{phase === 'expired' ? t('miscUi.wechatRelay.expired') : error}</p>
          <Button variant="primary" onClick={onRefresh}>
            {t('miscUi.wechatRelay.refresh')}
          </Button>
        </>
      )}
      <p role="status">
        {isWaiting && waitingText}
        {phase === 'success' && t('miscUi.wechatRelay.success')}
      </p>
      {hasQrArea && <QrSteps address={isWaiting ? relay?.ticket.url : undefined} />}
    </div>
  )
}

/** Shows 61 s as 1:01. */
export function formatRelayCountdown(ms: number): string {
  // Rounds up, so 60,200 ms still shows as 1:01, and 0:00 appears only when no time is left. A
  // late look gives a negative rest, which becomes 0.
  const seconds = Math.max(0, Math.ceil(ms / SECOND_MS))
  const perMinute = MINUTE_MS / SECOND_MS
  return `${Math.floor(seconds / perMinute)}:${String(seconds % perMinute).padStart(2, '0')}`
}

function QrSteps({ address }: { address: string | undefined }) {
  const { t } = useI18n()
  const [copyState, setCopyState] = useState<'idle' | 'copied' | 'failed'>('idle')
  const copy = async () => {
    // The address is present here, because the button is disabled without one.
    setCopyState((await copyTextToClipboard(address!)) ? 'copied' : 'failed')
  }
  return (
    <>
      <ol>
        {['qrStepSave', 'qrStepScan', 'qrStepConfirm', 'qrStepBack'].map((step) => (
          <li key={step}>{t(`miscUi.wechatRelay.${step}`)}</li>
        ))}
      </ol>
      <p>{t('miscUi.wechatRelay.copyTitle')}</p>
      <Button disabled={!address} onClick={() => void copy()}>
        {t(copyState === 'copied' ? 'miscUi.wechatRelay.copied' : 'miscUi.wechatRelay.copyLink')}
      </Button>
      {copyState === 'failed' && (
        <>
          <p>{t('miscUi.wechatRelay.copyFailed')}</p>
          <code>{address}</code>
        </>
      )}
    </>
  )
}

async function openRelay(mayResume: boolean): Promise<Relay> {
  const stored = mayResume ? loadRelayTicket(Date.now()) : undefined
  const ticket = stored ?? (await createTicket())
  // The picture is drawn from the ticket's address, so a resumed relay shows the same code as
  // before the reload.
  return { ticket, picture: drawQrCode(ticket.url), openedAtMs: Date.now(), isFresh: !stored }
}

async function createTicket(): Promise<WechatRelayTicket> {
  const { relayId, pollToken, confirmPath, expiresIn } = await authApi.createWechatRelay()
  // The service gives a lifetime in seconds: 300 puts the end 300,000 ms from now, by this
  // device's clock.
  const expiresAt = Date.now() + expiresIn * SECOND_MS
  return { relayId, pollToken, url: location.origin + confirmPath, expiresAt }
}

/** Asks for a link into WeChat, and follows it by itself once for a fresh relay. */
function useWechatLink(relay: Relay | undefined, onNotOpened: () => void): [Link, () => void] {
  // Kept together with the relay it was asked for, so that a link for another relay is never
  // offered.
  const [found, setFound] = useState<{ relay: Relay; link: Link }>()
  const stopCheck = useRef<Release>(undefined)
  useEffect(() => () => stopCheck.current?.(), [])

  function open(address: string): void {
    // A second press replaces the check of the first, so that only one timer can report a failure
    // to open.
    stopCheck.current?.()
    let hasLeft = false
    // Listening starts before the address is followed, since the page may be hidden right after
    // that. Either event counts as having left, even if the user is back before the check.
    const watching = releaseAll(
      listen(document, 'visibilitychange', () => (hasLeft ||= document.hidden)),
      listen(window, 'pagehide', () => (hasLeft = true)),
    )
    const timer = setTimeout(() => {
      watching()
      if (!hasLeft) onNotOpened()
    }, WECHAT_OPEN_CHECK_MS)
    stopCheck.current = releaseAll(watching, () => clearTimeout(timer))
    location.assign(address)
  }

  const settle = useEffectEvent((asked: Relay, address: string | undefined) => {
    setFound({ relay: asked, link: address ? { state: 'ready', address } : { state: 'none' } })
    // Only the WeChat scheme is followed without a press. A web link waits for the button, as it
    // would replace this page.
    if (address?.startsWith('weixin://') && asked.isFresh) open(address)
  })
  useEffect(() => {
    if (!relay) return undefined
    let isOpen = true
    // The reply and the timeout race, and the first one settles the link. The timer passes no
    // address, so a slow service leads to none, just as a failed request does.
    const settleOnce = (address?: string) => {
      if (isOpen) settle(relay, address)
      isOpen = false
    }
    const timer = setTimeout(settleOnce, RELAY_LINK_TIMEOUT_MS)
    authApi.getWechatRelayMiniLinks(relay.ticket.relayId).then(
      ({ scheme, urlLink }) => settleOnce(scheme || urlLink),
      () => settleOnce(),
    )
    return () => {
      isOpen = false
      clearTimeout(timer)
    }
  }, [relay])
  // Once the relay is no longer waiting, the last link stays, so the layout doesn't jump from open
  // mode to the QR code on success.
  const link = found && (!relay || found.relay === relay) ? found.link : { state: 'pending' as const }
  return [link, () => link.state === 'ready' && open(link.address)]
}

/** Asks the service again and again whether the relay has been confirmed. */
function useRelayWatch(relay: Relay | undefined, finish: (phase: Phase, failure?: unknown) => void) {
  const [lookedAtMs, setLookedAtMs] = useState<number>()
  const [failures, setFailures] = useState(0)
  const onFinished = useEffectEvent(finish)
  useEffect(() => {
    if (!relay) return undefined
    const { relayId, pollToken, expiresAt } = relay.ticket
    let isCurrent = true
    let isAsking = false
    async function poll(): Promise<void> {
      // Set before the guard below, so the countdown moves on even while a slow request is under
      // way.
      setLookedAtMs(Date.now())
      // The timer, the focus and the return to view can all ask at nearly the same time. One
      // request runs, and the other looks only refresh the clock.
      if (isAsking) return
      if (Date.now() >= expiresAt) return onFinished('expired')
      isAsking = true
      const result = await pollWechatRelayLogin(relayId, pollToken)
      isAsking = false
      if (!isCurrent) return
      // Failures worth another try are counted, and a pending reply sets the count back to 0.
      // Three in a row change the waiting text, but polling goes on.
      if (result.status === 'failed') {
        if (result.retryable) setFailures((count) => count + 1)
        else onFinished('failed', result.error)
      } else if (result.status === 'pending') setFailures(0)
      else onFinished(result.status === 'confirmed' ? 'success' : 'expired')
    }
    const look = () => void poll()
    const timer = setInterval(look, RELAY_POLL_INTERVAL_MS)
    // Browsers slow down timers in hidden pages, so a return to the page looks at once. Somebody
    // who comes back from WeChat needn't wait for the next tick.
    const release = releaseAll(
      () => clearInterval(timer),
      listen(document, 'visibilitychange', () => document.hidden || look()),
      listen(window, 'focus', look),
    )
    return () => {
      isCurrent = false
      release()
    }
  }, [relay])
  // Until the first look the time of opening stands in, so a fresh relay of 300 s starts at 5:00.
  const remainingMs = relay ? relay.ticket.expiresAt - (lookedAtMs ?? relay.openedAtMs) : 0
  return { remainingMs, isRetrying: failures >= RELAY_RETRY_NOTICE_AFTER }
}
