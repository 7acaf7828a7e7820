/*
 * Offers a button that turns the plan into a PNG. While the action runs, the poster is mounted in
 * a stage outside the page's own tree, inert and hidden from screen readers, and is removed
 * afterwards. The export seals the plan, waits until the poster is there and then hands its
 * element to exportPosterImage.
 */
import { ImageDown } from 'lucide-react'
import { useRef } from 'react'
import { createPortal } from 'react-dom'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Icon } from '#app/kit/button/Icon.tsx'
import { IconButton } from '#app/kit/button/IconButton.tsx'
import { useAction } from '#app/kit/loading/useAnswer.ts'
import { queuedToast } from '#app/kit/toast/notify.ts'
import { Tooltip } from '#app/kit/tooltip/Tooltip.tsx'
import { createLogger } from '#packages/core/logging/createLogger.ts'
import { BattlePlanPoster } from './BattlePlanPoster.tsx'
import type { BattlePosterData } from './buildBattlePosterData.ts'
import { exportPosterImage } from './exportPosterImage.ts'

const log = createLogger('Review')

interface BattlePlanPosterButtonProps {
  reviewDate: string
  /** Is called while a picture is being made. */
  getData: () => BattlePosterData
  /** Seals the plan when it isn't sealed yet, so that the picture shows what is stored. */
  seal: () => void
}

export function BattlePlanPosterButton({ reviewDate, getData, seal }: BattlePlanPosterButtonProps) {
  const { t } = useI18n()
  // Stays null until the running state has put the poster into the document.
  const poster = useRef<HTMLDivElement>(null)
  const { run, isRunning } = useAction()
  const label = t('reviewFlow.battlePlan.exportPoster')

  async function exportBattlePlanPoster(): Promise<void> {
    try {
      // Sealing comes before the waiting, so that the poster can still be drawn again with the
      // sealed plan before the picture is taken.
      seal()
      // Starting the action only asks for a render. Two frames give React time to mount the poster
      // and the browser time to lay it out.
      await nextFrame()
      await nextFrame()
      if (!poster.current) throw new Error('poster node missing')
      await exportPosterImage(poster.current, `kestrune-share-poster-${reviewDate}.png`)
    } catch (error) {
      // A failure of sealing, drawing or exporting ends here with a log entry and a toast.
      log.warn('The picture of the plan could not be made.', error)
      queuedToast.warning(t('reviewFlow.battlePlan.exportFailed'))
    }
  }
  return (
    <>
      <Tooltip content={label}>
        <IconButton
          icon={<Icon icon={ImageDown} />}
          aria-label={label}
          aria-busy={isRunning}
          disabled={isRunning}
          onClick={() => run(exportBattlePlanPoster)}
        />
      </Tooltip>
      {isRunning &&
        createPortal(
          <div className="plan-poster__stage" inert aria-hidden>
            <BattlePlanPoster ref={poster} data={getData()} />
          </div>,
          document.body,
        )}
    </>
  )
}

/** A hidden page has no frames. */
function nextFrame(): Promise<unknown> {
  return new Promise((resolve) => {
    // Whichever comes first settles the promise, and the later call does nothing. Without the
    // timer, an export in a hidden page would wait until the page is shown again.
    requestAnimationFrame(resolve)
    setTimeout(resolve, 100)
  })
}
