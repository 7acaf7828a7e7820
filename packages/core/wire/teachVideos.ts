/** The teaching films. The page brings some along, and the operations service lists the others. */
export const TEACH_VIDEO_TYPES = ['novice', 'professional', 'advanced'] as const
export type TeachVideoType = (typeof TEACH_VIDEO_TYPES)[number]

export interface TeachVideoItem {
  id: string
  title: string
  type: TeachVideoType
  /** Empty while the film is not ready yet. */
  videoUrl: string
  description?: string
  coverUrl?: string
  fileName: string
  contentType: string
  fileSize?: number
  durationSec?: number
  sortOrder: number
  createdAt: string
  updatedAt: string
}

/**
 * What is true of each film's file, in bytes and seconds. `e2e/education/teachFilms.pictures.ts` makes them anew and
 * prints these rows.
 */
export const TEACH_FILMS = {
  'strategy-backtest': { fileSize: 594390, durationSec: 33 },
  'agent-intro-2': { fileSize: 498003, durationSec: 32 },
  'learning-indicators': { fileSize: 635948, durationSec: 38 },
  'learning-stock-picker': { fileSize: 405958, durationSec: 30 },
  'learning-replay': { fileSize: 637709, durationSec: 38 },
}

/** The films that lie beside the page. */
export type ListedFilm = 'learning-indicators' | 'learning-stock-picker' | 'learning-replay'

export const filmUrl = (film: ListedFilm) => `/teachvideo/${film}.mp4`
export const filmPosterUrl = (film: ListedFilm) => `/teachvideo/${film}-poster.jpg`
