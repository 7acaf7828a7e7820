/*
 * Holds a skill's text while it is edited, as plain text or as keyed steps, and derives the string
 * to be saved from whichever form is active. A switch of the form converts the current text. The
 * setters start from the state of the render that created them, so two calls from the same render
 * do not add up: the later one wins.
 */
import { useState } from 'react'
import { isInSteps, joinSteps, MAX_STEPS, splitSteps } from '#agent/skills/skillTexts.ts'

export type SkillWriting = 'steps' | 'plain'

export interface SkillStep {
  key: number
  text: string
}

/** The text of a skill while it is written, as one text or step by step. */
export interface SkillBody {
  writing: SkillWriting
  steps: readonly SkillStep[]
  plain: string
  /** What is stored. */
  text: string
  atStepLimit: boolean
  canAddSentence: boolean
  setWriting: (writing: SkillWriting) => void
  setPlain: (text: string) => void
  setStepText: (key: number, text: string) => void
  /** Returns the new step's key, or undefined at the limit. */
  addStepAfter: (key?: number) => number | undefined
  removeStep: (key: number) => void
  moveStep: (key: number, by: -1 | 1) => void
  hasSentence: (sentence: string) => boolean
  toggleSentence: (sentence: string) => void
}

interface BodyState {
  writing: SkillWriting
  steps: readonly SkillStep[]
  plain: string
}

/**
 * Shared by the whole module, so steps keep distinct keys even after a conversion has built them
 * anew.
 */
let keyCount = 0

function newStep(text = ''): SkillStep {
  return { key: ++keyCount, text }
}

/**
 * Joins surplus lines onto the last one, so no text is lost. With a limit of 3, the lines a, b, c,
 * d, e become a, b and "c d e".
 */
function linesOf(text: string): string[] {
  const lines = splitSteps(text)
  const extra = lines.splice(MAX_STEPS)
  if (extra.length > 0) lines[MAX_STEPS - 1] = [lines[MAX_STEPS - 1], ...extra].join(' ')
  return lines
}

/**
 * An empty text still gives one empty step, because `isLastEmpty` needs a last step to look at.
 */
function stepsOf(text: string): SkillStep[] {
  const lines = linesOf(text)
  return lines.length > 0 ? lines.map((line) => newStep(line)) : [newStep()]
}

/** What the editor makes of a text that nobody has changed. It numbers steps in its own way. */
export function textAsEdited(text: string): string {
  return isInSteps(text) ? joinSteps(linesOf(text)) : text
}

export function useSkillBody(initialText: string): SkillBody {
  const [state, setState] = useState<BodyState>(() => ({
    writing: isInSteps(initialText) ? 'steps' : 'plain',
    steps: stepsOf(initialText),
    plain: initialText,
  }))
  const { writing, steps, plain } = state
  const setSteps = (next: readonly SkillStep[]) => setState({ ...state, steps: next })
  const indexOf = (key: number) => steps.findIndex((step) => step.key === key)
  const text = writing === 'steps' ? joinSteps(steps.map((step) => step.text)) : plain
  const atStepLimit = steps.length >= MAX_STEPS
  const isLastEmpty = !steps.at(-1)!.text.trim()
  return {
    writing,
    steps,
    plain,
    text,
    atStepLimit,
    canAddSentence: writing === 'plain' || !atStepLimit || isLastEmpty,
    setWriting(next) {
      if (next !== writing) setState({ writing: next, steps: next === 'steps' ? stepsOf(text) : steps, plain: text })
    },
    setPlain: (next) => setState({ ...state, plain: next }),
    setStepText(key, next) {
      // Line breaks separate the steps in the joined text, so a pasted "a\r\nb" becomes "a b"
      // within one step.
      setSteps(steps.map((step) => (step.key === key ? { key, text: next.replaceAll(/[\r\n]+/g, ' ') } : step)))
    },
    addStepAfter(key) {
      if (atStepLimit) return undefined
      const step = newStep()
      setSteps(steps.toSpliced(key === undefined ? steps.length : indexOf(key) + 1, 0, step))
      return step.key
    },
    removeStep(key) {
      if (steps.length > 1) setSteps(steps.filter((step) => step.key !== key))
    },
    moveStep(key, by) {
      const [from, to] = [indexOf(key), indexOf(key) + by]
      // No step exists at -1 or past the end, so a move beyond either end changes nothing.
      if (steps[to]) setSteps(steps.with(from, steps[to]).with(to, steps[from]!))
    },
    hasSentence: (sentence) =>
      writing === 'plain' ? plain.includes(sentence) : steps.some((step) => step.text.trim() === sentence),
    toggleSentence(sentence) {
      if (writing === 'plain') {
        const isIn = plain.includes(sentence)
        // Only the first occurrence is taken out. A new sentence goes on its own line, and
        // `filter(Boolean)` spares an empty text the leading line break.
        const next = isIn ? plain.replace(sentence, '') : [plain.trimEnd(), sentence].filter(Boolean).join('\n')
        return setState({ ...state, plain: next.trim() })
      }
      const others = steps.filter((step) => step.text.trim() !== sentence)
      if (others.length < steps.length) return setSteps(others.length > 0 ? others : [newStep()])
      // An empty last step is filled instead of followed by another, which works at the step limit
      // too.
      if (isLastEmpty) return setSteps(steps.with(-1, { ...steps.at(-1)!, text: sentence }))
      if (!atStepLimit) setSteps([...steps, newStep(sentence)])
    },
  }
}
