import type { LessonRow } from '#features/education/lessons/Lesson.ts'

const shared = { category: 'start', difficulty: 'easy' } as const

/** The lessons on the workbench itself. Their drawings are figures from data. */
export const START_LESSONS: readonly LessonRow[] = [
  { id: 'start-1', tryAction: 'open-stock-picker', ...shared },
  { id: 'start-2', ...shared },
  { id: 'start-3', tryAction: 'add-watchlist', ...shared },
  { id: 'start-4', ...shared },
  { id: 'start-5', tryAction: 'open-alert-create', ...shared },
  { id: 'start-6', tryAction: 'open-replay', ...shared },
]
