/*
 * Loads a guide with the address for the QR code, then asks for the status at intervals until the
 * user has followed, and closes itself after a short delay. Opening and closing go through the
 * shared useWechatDialogs store. FollowGuide is mounted only while the dialog is open, so closing
 * it runs the cleanups that stop its requests and timers.
 */
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { DialogBody } from '#app/kit/dialog/dialogParts.tsx'
import { TitledDialog } from '#app/kit/dialog/TitledDialog.tsx'
import { drawQrCode } from '#app/kit/markup/drawQrCode.ts'
import { ErrorLine } from '#app/kit/status/ErrorLine.tsx'
import { openExternalUrl } from '#services/links/openLinks.ts'
import { closeWechatFollow, useWechatDialogs } from './wechatDialogs.ts'
import { fetchSubscribeGuide, fetchSubscribeStatus, type WechatSubscribeGuide } from './wechatOfficialApi.ts'

const STATUS_POLL_MS = 3000
/** Long enough to read that it has worked. */
const CLOSE_DELAY_MS = 2600

/** Shows the QR code with which somebody follows the official account, and notices when they have. */
export function WechatOfficialFollowModal() {
  const { t } = useI18n()
  const isOpen = useWechatDialogs((state) => state.isFollowOpen)
  if (!isOpen) return null
  return (
    <TitledDialog
      open
      onOpenChange={closeWechatFollow}
      size="sm"
      title={t('shellUi.wechatOfficial.trigger')}
      description={t('shellUi.wechatOfficial.description')}
    >
      <DialogBody>
        <FollowGuide />
      </DialogBody>
    </TitledDialog>
  )
}

function FollowGuide() {
  const { t } = useI18n()
  const [guide, setGuide] = useState<WechatSubscribeGuide | 'failed'>()
  const [hasFollowed, setFollowed] = useState(false)
  const address = typeof guide === 'object' ? guide.qrCodeUrl : undefined
  // Two ways to have followed: wasFollowed comes with the guide and leaves the dialog open, while
  // hasFollowed is noticed by polling and closes it.
  const wasFollowed = typeof guide === 'object' && guide.subscribed

  useEffect(() => {
    const load = new AbortController()
    // An aborted load also rejects, and must not show as a failure. That matters when an effect is
    // run twice, since the first load is aborted while the second is under way.
    fetchSubscribeGuide(load.signal).then(setGuide, () => load.signal.aborted || setGuide('failed'))
    return () => load.abort()
  }, [])
  useEffect(() => {
    // Polling waits for an address, so it doesn't run while the guide is loading or has failed.
    // Setting hasFollowed runs the effect again and thereby ends it.
    if (!address || wasFollowed || hasFollowed) return undefined
    const check = new AbortController()
    // A failed look is followed by the next one.
    const look = () => void fetchSubscribeStatus(check.signal).then((is) => is && setFollowed(true), ignoreFailure)
    // The first look comes after 3000 ms, not at once.
    const timer = setInterval(look, STATUS_POLL_MS)
    return () => {
      clearInterval(timer)
      check.abort()
    }
  }, [address, wasFollowed, hasFollowed])
  useEffect(() => {
    if (!hasFollowed) return undefined
    const timer = setTimeout(closeWechatFollow, CLOSE_DELAY_MS)
    // If the user closes the dialog first, the timer must go too, or it could close one that was
    // opened again within the 2600 ms.
    return () => clearTimeout(timer)
  }, [hasFollowed])

  if (guide === 'failed') return <ErrorLine>{t('shellUi.wechatOfficial.failed')}</ErrorLine>
  if (!guide) return <p role="status">{t('common.loading')}</p>
  // A user who had followed before sees the notice together with the code. One who follows now
  // sees the notice alone.
  return (
    <div className="wechat-qr">
      {(wasFollowed || hasFollowed) && <p role="status">{t('shellUi.wechatOfficial.followed')}</p>}
      {address && !hasFollowed && (
        <>
          <img src={drawQrCode(address)} alt={t('shellUi.wechatOfficial.qrAlt')} />
          <Button variant="ghost" onClick={() => void openExternalUrl(address)}>
            {t('shellUi.wechatOfficial.openLink')}
          </Button>
        </>
      )}
    </div>
  )
}

/**
 * Given as the rejection handler, because without one each failed or aborted look would be an
 * unhandled rejection.
 */
function ignoreFailure(): void {}
