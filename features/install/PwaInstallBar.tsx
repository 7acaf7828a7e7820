/*
 * Two effects lead to one offer. The first waits for a pause in the user's input and then shows
 * the bar, if this visit may offer and the browser can install. The second serves a stored install
 * intent without waiting for quiet, and picks the bar, the share pointer or the written guide by
 * browser variant. `shown` holds the bar or the pointer, `guide` the sheet, and either of them
 * being set keeps the intent effect from starting again.
 */
import { SquarePlus } from 'lucide-react'
import { useEffect, useState } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { CloseIcon, Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import {
  agentOfPage,
  isIosSafari,
  pwaInstallVariant,
  useBrowserEnv,
  type PwaInstallVariant,
} from '#app/platform/device/browserEnv.ts'
import {
  clearPwaInstallIntent,
  hasPwaInstallIntent,
  promptPwaInstall,
  usePwaInstallPrompt,
} from '#app/platform/pwaInstall.ts'
import { listen } from '#packages/core/lifetime/listen.ts'
import { releaseAll, type Release } from '#packages/core/lifetime/Owner.ts'
import { beginInstallVisit, recordInstallAnswer } from './installRecord.ts'
import { PwaInstallGuide } from './PwaInstallGuide.tsx'
import { PwaSharePointer } from './PwaSharePointer.tsx'
import './install.css'

const FIRST_CHECK_MS = 30_000
const CHECK_INTERVAL_MS = 5000
/** Nobody is interrupted in the middle of something. */
const QUIET_MS = 5000
/** The browser may still offer to install the page within this time. */
const PROMPT_WAIT_MS = 3000
const TOUCHES = ['touchstart', 'touchmove', 'pointerdown', 'keydown', 'wheel']

/** Offers to install the page in a quiet moment, or at once to those who came for that. */
export function PwaInstallBar() {
  const { t } = useI18n()
  const env = useBrowserEnv()
  const prompt = usePwaInstallPrompt()
  // The initializer function keeps rerenders from calling `beginInstallVisit`, which writes to the
  // device's storage.
  const [mayOffer, setMayOffer] = useState(() => beginInstallVisit())
  const [shown, setShown] = useState<'bar' | 'pointer' | null>(null)
  const [guide, setGuide] = useState<PwaInstallVariant | null>(null)
  const agent = agentOfPage()
  const variant = pwaInstallVariant({ ...env, ...agent })
  // On iOS no install prompt is needed, since Safari's own share menu does the work. Elsewhere the
  // bar is of use only once the browser has handed over a prompt.
  const canInstall = !env.isStandalone && !env.isWechat && (env.isIOS ? isIosSafari(agent) : prompt !== null)
  const isScheduled = mayOffer && canInstall && shown === null

  // The effect depends on one boolean, so unrelated renders don't restart the 30 second wait. The
  // release that `whenQuiet` returns is the effect's cleanup.
  useEffect(() => (isScheduled ? whenQuiet(() => setShown('bar')) : undefined), [isScheduled])
  useEffect(() => {
    if (!hasPwaInstallIntent() || env.isStandalone || shown !== null || guide !== null) return undefined
    const open = () => {
      clearPwaInstallIntent()
      if (variant === 'android' && prompt) setShown('bar')
      else if (variant === 'ios-safari') setShown('pointer')
      else setGuide(variant)
    }
    // If the prompt arrives within the 3 seconds, the effect runs again with a delay of 0 and
    // shows the bar. If it doesn't, `open` falls through to the guide. The intent is cleared only
    // in `open`, so a cancelled timer doesn't lose it.
    const timer = setTimeout(open, variant === 'android' && !prompt ? PROMPT_WAIT_MS : 0)
    return () => clearTimeout(timer)
  }, [env, variant, prompt, shown, guide])

  // `mayOffer` is read once per mount, so it must be turned off here: otherwise `shown` going back
  // to null would schedule the bar again.
  function answer(next: 'pointer' | null): void {
    recordInstallAnswer()
    setMayOffer(false)
    setShown(next)
  }

  return (
    <>
      {shown === 'bar' && (
        <aside className="install-bar" aria-label={t('miscUi.mobile.pwaTitle')}>
          <Icon icon={SquarePlus} size="lg" aria-hidden />
          <div>
            <strong>{t('miscUi.mobile.pwaTitle')}</strong>
            <span>{t('miscUi.mobile.pwaHeroTitle')}</span>
          </div>
          <Button
            variant="primary"
            onClick={() => {
              answer(env.isIOS ? 'pointer' : null)
              if (!env.isIOS) void promptPwaInstall()
            }}
          >
            {t(env.isIOS ? 'miscUi.mobile.pwaHowTo' : 'miscUi.mobile.pwaInstall')}
          </Button>
          <IconButton icon={<CloseIcon />} aria-label={t('common.close')} onClick={() => answer(null)} />
        </aside>
      )}
      {shown === 'pointer' && <PwaSharePointer onClose={() => answer(null)} />}
      {guide && <PwaInstallGuide open variant={guide} onClose={() => setGuide(null)} />}
    </>
  )
}

/**
 * Calls `run` at most once, at the first check that finds 5 seconds without input. With a touch at
 * 28 s, the check at 30 s sees only 2 s of quiet and the one at 35 s sees 7 s and runs. Without
 * any touch, `-Infinity` lets the first check pass.
 */
function whenQuiet(run: () => void): Release {
  let touchedAt = -Infinity
  const note = () => (touchedAt = performance.now())
  let timer = setTimeout(check, FIRST_CHECK_MS)
  function check(): void {
    if (performance.now() - touchedAt >= QUIET_MS) run()
    else timer = setTimeout(check, CHECK_INTERVAL_MS)
  }
  // The closure reads `timer` when it is released, so it clears the latest check and not just the
  // first. Capturing on the document also notes input whose propagation a component stops.
  return releaseAll(
    () => clearTimeout(timer),
    ...TOUCHES.map((type) => listen(document, type, note, { capture: true, passive: true })),
  )
}
