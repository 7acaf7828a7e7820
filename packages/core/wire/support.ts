/** Support tickets and the profile survey, as the page and the operations service exchange them. */

export const TICKET_CATEGORIES = ['feature', 'bug', 'general', 'account'] as const
export const TICKET_STATUSES = ['open', 'in_progress', 'resolved', 'closed'] as const
export type TicketCategory = (typeof TICKET_CATEGORIES)[number]
export type TicketStatus = (typeof TICKET_STATUSES)[number]

export const TICKET_SUBJECT_MAX_LENGTH = 100
/** The longest text that the user may write in a ticket or a reply. */
export const TICKET_CONTENT_MAX_LENGTH = 2000
/** What the form may append to a ticket's content. */
export const TICKET_CONTACT_LINE_MAX_LENGTH = 200
export const TICKET_MAX_ATTACHMENTS = 3
export const TICKET_MAX_PAGE_SIZE = 50

export interface NewTicket {
  subject: string
  content: string
  category: TicketCategory
  attachments: { objectKey: string }[]
}

/** A service may know categories and statuses that this page does not. Times are in milliseconds. */
export interface TicketSummary {
  id: string
  subject: string
  category: string
  status: string
  createdAt: number
}

interface TicketReply {
  /** "automatic" is the service's note that nobody reads the ticket. The page has it in its own language. */
  author: 'user' | 'automatic'
  content: string
  createdAt: number
}

export interface Ticket extends TicketSummary {
  content: string
  /** Each `url` is relative to the service's origin, and good for ten minutes. */
  attachments: { objectKey: string; url: string }[]
  replies: TicketReply[]
}

export interface TicketPage {
  items: TicketSummary[]
  total: number
  page: number
}

/** The questions, each with the answers that it offers. */
export const SURVEY_OPTIONS = {
  experience: ['beginner', 'intermediate', 'veteran'],
  market: ['aShares', 'overseas', 'futures', 'crypto'],
  referralSource: ['friend', 'search', 'social', 'other'],
} as const
export type SurveyQuestion = keyof typeof SURVEY_OPTIONS
export const SURVEY_QUESTIONS = Object.keys(SURVEY_OPTIONS) as SurveyQuestion[]
export const SURVEY_OTHER_MAX_LENGTH = 50

export type SurveyAnswers = Partial<Record<SurveyQuestion | 'referralSourceOther', string>>
export type SurveySubmission = SurveyAnswers | { skipped: true }
