/*
 * Measures two costs of the lessons in a real page: running their detectors over a list of
 * candles, and opening their cards. The detectors are first timed one by one to find the slowest,
 * which is then compared with the pattern engine. The cards are compared with inserting the same
 * drawings as ready markup. Both parts share the one list of lessons.
 */
import { flushSync } from 'react-dom'
import { createRoot } from 'react-dom/client'
import { detectPatterns } from '#analysis/patterns/recognizePatterns.ts'
import { ensureLearningCenterCatalog, t } from '#app/i18n/i18n.ts'
import { speak } from '#app/i18n/speak.testing.ts'
import '#app/kit/theme/theme.testing.ts'
import { randomWalk, walkCandles } from '#chart/indicators/engine/randomWalk.testing.ts'
import { compareSpeed, reportFigure } from '#tools/testing/compareSpeed.ts'
import { DETECTION_BAR_COUNT, type LessonPatternDetection } from './detection/useLessonPatternDetection.ts'
import './EducationPanel.css'
import { LessonCard } from './LessonCard.tsx'
import { buildLessonCatalog } from './lessons/lessonCatalog.ts'

await speak('en')
await ensureLearningCenterCatalog('en')
/**
 * The catalogue is built with t, so language and messages have to be there first.
 */
const lessons = buildLessonCatalog(t)
await benchScan()
await benchOpening()

async function benchScan(): Promise<void> {
  const bars = randomWalk(DETECTION_BAR_COUNT)
  const candles = walkCandles(DETECTION_BAR_COUNT)
  const timed = lessons.flatMap(({ id, detect }) => {
    if (!detect) return []
    // The first run still carries the cost of cold code, and the smallest of the twenty is the
    // least disturbed. Both are kept, for two different figures.
    const times = Array.from({ length: 20 }, () => {
      const startMs = performance.now()
      detect(candles, t)
      return performance.now() - startMs
    })
    return [{ id, detect, firstMs: times[0]!, ms: Math.min(...times) }]
  })
  const slowest = timed.toSorted((a, b) => b.ms - a.ms)[0]!
  await compareSpeed({
    name: `the slowest scan of 500 bars, "${slowest.id}", against one run of the pattern engine`,
    goal: 3,
    subject: () => slowest.detect(candles, t),
    baseline: () => detectPatterns(bars, { auto: true, structures: true }),
  })
  const longestMs = Math.max(...timed.map(({ firstMs }) => firstMs))
  reportFigure({ name: 'the longest first scan of all lessons', value: longestMs, goal: 50, unit: 'ms' })
}

/** Each side shows one lesson after another, and lays it out. */
async function benchOpening(): Promise<void> {
  const drawn = lessons.filter(({ Diagram }) => Diagram)
  const boxes = [0, 1].map(() => {
    const box = document.body.appendChild(document.createElement('div'))
    box.style.width = '296px'
    return box
  })
  const root = createRoot(boxes[0]!)
  // An idle detector without its functions: the card is drawn here, but nothing may call detect on
  // it.
  const detector = { results: undefined, scanning: false, error: undefined } as LessonPatternDetection
  const ignore = () => {}
  // The index grows past the number of lessons, so its key changes and React mounts a new card
  // instead of updating the old one. Reading offsetHeight forces the layout into the measured
  // time.
  const open = (index: number) => {
    const lesson = drawn[index % drawn.length]!
    flushSync(() => root.render(<LessonCard key={index} expanded onToggle={ignore} {...{ lesson, detector }} />))
    return boxes[0]!.offsetHeight
  }
  const markup = drawn.map((_, index) => {
    open(index)
    return boxes[0]!.querySelector('svg.lesson__diagram')!.outerHTML
  })
  // Each side counts for itself, so both walk through the lessons in order however often each is
  // called.
  let [opened, inserted] = [0, 0]
  await compareSpeed({
    name: 'a card opens, against inserting its finished drawing as markup',
    goal: 2,
    subject: () => open(opened++),
    baseline() {
      boxes[1]!.innerHTML = markup[inserted++ % markup.length]!
      return boxes[1]!.offsetHeight
    },
  })
  root.unmount()
}
