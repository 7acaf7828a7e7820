/*
 * Chooses and draws the media of a release card: nothing, a drawing, a pair of images or a clip.
 * Clips sit in a slot that watches its distance from the visible part of the scroller and mounts
 * the player only when near. The player moves from waiting to started, or to failed, where its
 * poster takes over. Leaving the slot's range discards the player and its phase, so a clip that
 * comes back begins anew.
 */
import { Play } from 'lucide-react'
import { useEffect, useRef, useState, type ReactNode } from 'react'
import { useI18n } from '#app/i18n/useI18n.ts'
import { Button } from '#app/kit/button/Button.tsx'
import { Icon } from '#app/kit/button/Icon.tsx'
import type { Clip, ReleaseCard } from './releases.ts'

/**
 * Widens the scroller's box for the observer, so a clip is mounted 200 pixels before it scrolls
 * into view.
 */
const SLOT_MARGIN = '200px'
/** Open and close of each candle of the illustration. */
const CANDLES = [
  [52, 58],
  [58, 55],
  [55, 63],
  [63, 70],
  [70, 66],
  [66, 61],
  [61, 69],
  [69, 76],
  [76, 73],
  [73, 80],
] as const
/**
 * The range of the price scale. It must enclose the values in `CANDLES`, or bars would leave the
 * plot.
 */
const PRICES = { low: 45, high: 85 }
const PLOT = { top: 28, height: 76 }

export function WhatsNewCardMedia({ card, scroller }: { card: ReleaseCard; scroller: Element | null }) {
  const { t } = useI18n()
  if (card.kind === 'updates') return null
  if (card.kind === 'affiliate') return <WhatsNewAffiliateIllustration />
  if (card.kind === 'split') {
    return (
      <div className="whats-new__split">
        {Object.entries(card.images).map(([pane, src]) => (
          <figure key={pane}>
            <img src={src} alt="" loading="lazy" />
            <figcaption>{t(`shellUi.whatsNew.cards.${card.id}.${pane}`)}</figcaption>
          </figure>
        ))}
      </div>
    )
  }
  // A card's video wins over its demo clip, and also decides below that the clip is not a loop.
  // With neither, nothing is drawn.
  const clip = card.video ?? card.demoClip
  return (
    clip && (
      <WhatsNewMediaSlot scroller={scroller}>
        <DemoClip video={clip} isLoop={!card.video} />
      </WhatsNewMediaSlot>
    )
  )
}

/** Keeps the room for its media, and mounts them only while they are near the part that is in view. */
function WhatsNewMediaSlot({ scroller, children }: { scroller: Element | null; children: ReactNode }) {
  const slot = useRef<HTMLDivElement>(null)
  const [isNear, setNear] = useState(false)
  useEffect(() => {
    // Until the scrolling element exists there is nothing to observe and the slot stays empty. The
    // effect runs again once `scroller` is set.
    if (!scroller) return undefined
    // One call may bring several reports about the same slot, in order of time. The last one holds
    // the present state.
    const observer = new IntersectionObserver((reports) => setNear(reports.at(-1)!.isIntersecting), {
      root: scroller,
      rootMargin: SLOT_MARGIN,
    })
    observer.observe(slot.current!)
    return () => observer.disconnect()
  }, [scroller])
  // The outer element is rendered even while empty: the observer needs it.
  return (
    <div ref={slot} className="whats-new__slot">
      {isNear && children}
    </div>
  )
}

/** A video waits for its button. A loop is silent and starts by itself, unless the user has asked for no motion. */
function DemoClip({ video: { src, poster }, isLoop }: { video: Clip; isLoop: boolean }) {
  const { t } = useI18n()
  const video = useRef<HTMLVideoElement>(null)
  const [phase, setPhase] = useState<'waiting' | 'started' | 'failed'>('waiting')
  // Nothing leads out of this phase, so a clip that failed is not tried again until the player is
  // mounted anew.
  if (phase === 'failed') return <img src={poster} alt="" />
  // A browser that refuses to play leaves the button where it is.
  const play = () => void video.current!.play().catch(() => undefined)
  // A loop is muted because browsers commonly block autoplay with sound. With reduced motion it
  // does not start, the phase stays at waiting, and the button offers to play it. Once playing has
  // begun, a video gets the browser's controls in place of the button, and a loop gets none.
  return (
    <>
      <video
        ref={video}
        src={src}
        poster={poster}
        preload="metadata"
        playsInline
        muted={isLoop}
        loop={isLoop}
        autoPlay={isLoop && !matchMedia('(prefers-reduced-motion: reduce)').matches}
        controls={!isLoop && phase === 'started'}
        onPlaying={() => setPhase('started')}
        onError={() => setPhase('failed')}
      />
      {phase === 'waiting' && (
        <Button variant="primary" icon={<Icon icon={Play} />} onClick={play}>
          {t(isLoop ? 'shellUi.demoClip.play' : 'shellUi.whatsNew.playVideo')}
        </Button>
      )}
    </>
  )
}

/** A small workbench, with the entry of the affiliate programme marked in its top bar. */
function WhatsNewAffiliateIllustration() {
  const { t } = useI18n()
  const [entry, callout] = [t('shellUi.affiliate.entry'), t('shellUi.whatsNew.cards.affiliate.callout')]
  // Turns a price into a height in the drawing, where y grows downwards: 85 lies at 28, 65 at 66
  // and 45 at 104.
  const yOf = (price: number) => PLOT.top + (PLOT.height * (PRICES.high - price)) / (PRICES.high - PRICES.low)
  return (
    <svg className="whats-new__drawing" role="img" aria-label={`${entry}: ${callout}`} viewBox="0 0 520 120">
      <path className="whats-new__lines" d="M0 24h520M0 52h520M0 80h520M0 108h520" />
      <path className="whats-new__buttons" d="M8 8h48v8H8zM64 8h24v8H64zM96 8h24v8H96z" />
      {CANDLES.map(([open, close], index) => (
        <rect
          key={index}
          data-rises={close > open}
          x={24 + 24 * index}
          y={yOf(Math.max(open, close))}
          width={12}
          height={Math.abs(yOf(open) - yOf(close))}
        />
      ))}
      <path className="whats-new__mark" d="M448 3h64v18h-64zM332 34h142l6-8 6 8h26v24H332z" />
      <text x={480} y={16}>
        {entry}
      </text>
      <text x={422} y={50}>
        {callout}
      </text>
    </svg>
  )
}
