export const BRIEF_SESSIONS = ['noon', 'close'] as const

export type BriefSession = (typeof BRIEF_SESSIONS)[number]

export const MAX_BRIEFS_A_PAGE = 100

/** The mainland's shares in one picture, as they stood at the noon break or at the close. */
export interface DailyBrief {
  id: string
  /** As YYYY-MM-DD. */
  briefDate: string
  session: BriefSession
  title: string
  /** An SVG picture that never changes. Its texts follow `?lang=`, a language tag. */
  imageUrl: string
}

/** The newest brief comes first. */
export interface DailyBriefPage {
  items: DailyBrief[]
  page: number
  totalPages: number
}
