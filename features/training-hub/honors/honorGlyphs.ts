// The signs in the middle of the badges: strokes of width 2. As paths, they are drawn on screen and on a canvas alike.
import type { HonorKey } from '#packages/core/training/honors.ts'

/** The side of the square in which they are drawn. */
export const GLYPH_BOX = 24

export const HONOR_GLYPHS = {
  trophy:
    'M8 4h8v6a4 4 0 0 1-8 0zM8 5H4.5v1.5A3.5 3.5 0 0 0 8 10M16 5h3.5v1.5A3.5 3.5 0 0 1 16 10M12 14v4M8.5 20h7M10 18h4',
  podium: 'M9 20V8h6v12M3 20v-8h6M15 14h6v6M2.5 20h19',
  flame: 'M12 3c.6 3.4 5 5 5 10a5 5 0 0 1-10 0c0-2 1-3.4 2-4.4.3 1.6 1 2.4 1.8 2.6C10.2 8.4 10.8 5.4 12 3z',
  flag: 'M6 21V4M6 5c4-2.5 7 2.5 12 0v8.5c-5 2.5-8-2.5-12 0',
  shield: 'M12 3.5l7 2.5v5.5c0 4.5-3 7.5-7 9-4-1.5-7-4.5-7-9V6zM9 12l2.2 2.2L15.2 10',
  target: 'M12 4a8 8 0 1 0 8 8M12 8a4 4 0 1 0 4 4M12 12l7.5-7.5M16.5 4.5v3h3',
  bolt: 'M13 3L5.5 13.5h5.5L10 21l8-11h-6z',
  chevrons: 'M5 9l7 5 7-5M5 14l7 5 7-5',
} as const

export type HonorGlyph = keyof typeof HONOR_GLYPHS

export const GLYPH_OF_HONOR: Record<HonorKey, HonorGlyph> = {
  month_champion: 'trophy',
  week_champion: 'trophy',
  day_champion: 'trophy',
  month_top3: 'podium',
  week_top3: 'podium',
  season_league: 'chevrons',
  practice_streak: 'flame',
  finished_questions: 'flag',
  steady: 'shield',
  sharpshooter: 'target',
  one_shot: 'bolt',
}
