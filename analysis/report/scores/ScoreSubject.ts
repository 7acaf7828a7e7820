import type { BarColumns } from '#packages/core/bars/BarColumns.ts'
import type { ReportIndicators } from '#analysis/report/ReportIndicators.ts'
import { tell, type Phrase, type ReportWording } from '#analysis/report/reportTexts.ts'

/** What the five scores read. Each of them runs from 0 to 100, and 50 is neutral. */
export interface ScoreSubject {
  bars: BarColumns
  /** The bars after these have only a part of their volume. */
  closedCount: number
  indicators: ReportIndicators
  wording: ReportWording
}

/** One row of a scale: the key of its label, and that of the sentence that explains it, if it needs one. */
export interface Grade {
  from: number
  label: string
  detail?: string
}

/** The words of one analysis. Its details stand in the order in which they are added. */
export class Notes {
  readonly details: string[] = []

  constructor(private readonly wording: ReportWording) {}

  label(key: string, values?: Phrase['values']): string {
    return tell(this.wording, { key, values })
  }

  add(key: string, values?: Phrase['values'], prices?: Phrase['prices']): void {
    this.details.push(tell(this.wording, { key, values, prices }))
  }

  /** Returns the label of the first row that the value reaches, and adds its sentence. Undefined when it reaches none. */
  grade(value: number, scale: readonly Grade[], values?: Phrase['values']): string | undefined {
    const grade = scale.find(({ from }) => value >= from)
    if (grade?.detail) this.add(grade.detail, values)
    return grade && this.label(grade.label)
  }
}
