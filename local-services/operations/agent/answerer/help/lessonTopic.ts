/*
 * Answers a question asked from a help lesson, whose id comes with the request's entry data.
 * Lessons about chart patterns hand their title and pattern ids to tellPatterns, so the reader
 * hears what the chart shows instead of the lesson's text. Other lessons are written out from
 * their own title, brief, explanation and key points.
 */
import type { FoundPattern } from '#local-services/operations/agent/tools/analyses/readPatterns.ts'
import { findLesson } from '#local-services/operations/agent/tools/member/searchHelp.ts'
import { fieldsOf } from '#packages/core/records/readFields.ts'
import { patternsTopic, tellPatterns } from '#local-services/operations/agent/answerer/analyses/patternTopics.ts'
import type { Topic } from '#local-services/operations/agent/answerer/Topic.ts'

/** The lessons on patterns that the service finds, each with those that it is about. */
const PATTERN_LESSONS: Record<string, readonly FoundPattern['id'][]> = {
  hammer: ['hammer', 'hanging_man'],
  'inverted-hammer': ['inverted_hammer', 'shooting_star'],
  doji: ['doji_bottom', 'doji_top'],
  engulfing: ['bullish_engulfing', 'bearish_engulfing'],
  'dark-cloud-cover': ['dark_cloud_cover', 'piercing_line'],
  harami: ['bullish_harami', 'bearish_harami'],
  stars: ['morning_star', 'evening_star'],
  'soldiers-crows': ['three_white_soldiers', 'three_black_crows'],
  'three-inside': ['bullish_harami', 'bearish_harami'],
  'abandoned-baby': ['morning_star', 'evening_star'],
  'head-shoulders': ['head_shoulders_top', 'head_shoulders_bottom'],
  'double-top': ['double_top', 'double_bottom'],
  'triple-top': ['triple_top', 'triple_bottom'],
  rounding: ['rounding_top', 'rounding_bottom'],
  'v-reversal': ['spike_top', 'spike_bottom'],
  'ascending-triangle': ['ascending_triangle', 'descending_triangle'],
  'symmetrical-triangle': ['symmetrical_triangle'],
  flags: ['bull_flag', 'bear_flag'],
  wedges: ['rising_wedge', 'falling_wedge'],
  rectangle: ['rectangle', 'box'],
  'cup-handle': ['rounding_bottom'],
  channels: ['ascending_channel', 'descending_channel'],
}

/** What a lesson says. Those on patterns tell which ones the chart shows, the lesson's own first. */
export const lessonTopic: Topic = {
  example: patternsTopic.example,
  async answer(answering, instrumentId) {
    const { language, request } = answering.reading
    // String() turns a missing lessonId into the text 'undefined', so the lookup still gets a
    // string.
    const id = String(fieldsOf(request.entry?.data)['lessonId'])
    const lesson = await findLesson(language, id)
    // Without a lesson the answer is still about patterns, just with none put first.
    if (!lesson) return tellPatterns(answering, instrumentId)
    const { title, brief, explanation = {}, keyPoints = {} } = lesson
    // hasOwn keeps an id such as 'constructor' from matching an inherited property, and it is what
    // makes the `!` below hold.
    if (Object.hasOwn(PATTERN_LESSONS, id)) {
      return tellPatterns(answering, instrumentId, { title, ids: PATTERN_LESSONS[id]! })
    }
    // Each point brings its own line break, which is why the parts can be joined with nothing
    // between them.
    const points = Object.values(keyPoints).map((point) => `\n- ${point}`)
    answering.write([`**${title}**\n`, [brief, ...Object.values(explanation)].join('\n'), ...points].join(''))
  },
}
