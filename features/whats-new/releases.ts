// The release notes. Their texts are "shellUi.whatsNew.*", and `e2e/first-steps/whatsNewMedia.pictures.ts` makes the
// media.
import { NEWEST_RELEASE_ID } from './whatsNewStore.ts'

/**
 * Both fields hold resolved addresses, which the entries below build from the module's own
 * address. A bare relative path would resolve against the page instead.
 */
export interface Clip {
  src: string
  poster: string
}

/**
 * The ids are the ends of text keys under "shellUi.whatsNew.updates", so a new group or item needs
 * its text there.
 */
export interface UpdateGroup {
  id: string
  items: string[]
}

/**
 * The kind decides which parts the dialog draws: a split card has no body text, and only a feature
 * can carry a hint.
 */
export type ReleaseCard = { id: string } & (
  | { kind: 'split'; images: Record<'left' | 'mid' | 'right', string> }
  | { kind: 'affiliate' }
  | { kind: 'updates'; groups: UpdateGroup[] }
  | { kind: 'feature'; video?: Clip; demoClip?: Clip; hasHint?: boolean }
)

/**
 * The id must stay a date that Date.parse can read, and it is also part of each card's stored read
 * key.
 */
interface Release {
  /** The date of the release. */
  id: string
  /**
   * Shown in this order.
   */
  cards: ReleaseCard[]
}

/** The releases, oldest first. */
export const RELEASES: readonly Release[] = [
  {
    id: '2026-12-26',
    cards: [
      {
        id: 'clearChart',
        kind: 'split',
        images: {
          left: new URL('./media/dark.jpg', import.meta.url).href,
          mid: new URL('./media/light.jpg', import.meta.url).href,
          right: new URL('./media/grid.jpg', import.meta.url).href,
        },
      },
      {
        id: 'drawing',
        kind: 'feature',
        hasHint: true,
        demoClip: {
          src: new URL('./media/drawing.webm', import.meta.url).href,
          poster: new URL('./media/drawing.jpg', import.meta.url).href,
        },
      },
      { id: 'affiliate', kind: 'affiliate' },
      {
        id: 'updates',
        kind: 'updates',
        groups: [
          { id: 'markets', items: ['live', 'watchlist', 'indicators', 'analyses', 'scripts', 'alerts'] },
          { id: 'workspace', items: ['sync', 'settings', 'export'] },
        ],
      },
    ],
  },
  {
    id: NEWEST_RELEASE_ID,
    cards: ['agent', 'market', 'review', 'training', 'lessons', 'windows', 'phone'].map((id) => ({
      id,
      kind: 'feature',
    })),
  },
]
