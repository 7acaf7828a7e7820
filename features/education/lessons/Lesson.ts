import type { ComponentType } from 'react'
import type { LessonDetector } from '#features/education/detection/LessonDetector.ts'
import type { PageEvents } from '#services/events/pageEvents.ts'
import type { DiagramProps } from './kit/Diagram.tsx'

export type LessonDifficulty = 'easy' | 'medium' | 'hard'

/** What a family says of a lesson. Its texts stand in the catalogue of messages, under its id. */
export interface LessonRow {
  /** It also names the lesson's figure, and the lesson in questions to the agent. */
  id: string
  /** The key of a row of `LESSON_CATEGORIES`. */
  category: string
  difficulty: LessonDifficulty
  /** The animated drawing. A lesson without one shows the figure of `lessonFigureFor`. */
  Diagram?: ComponentType<DiagramProps>
  /** Looks for the lesson's pattern on the user's chart. */
  detect?: LessonDetector
  /** Leads to the place of the workbench that the lesson is about. */
  tryAction?: keyof PageEvents
}

export interface LessonTryAction {
  label: string
  event: keyof PageEvents
}

/** A lesson with its texts in the interface language. */
export interface Lesson extends Omit<LessonRow, 'tryAction'> {
  title: string
  subtitle: string
  brief: string
  explanation: readonly string[]
  keyPoints: readonly string[]
  tradingTips: readonly string[]
  tryAction?: LessonTryAction
}
