// Two requests in one sentence do what each of them does alone, whatever kinds they are of.
import { afterAll, expect, test } from 'vitest'
import { openWorkspaces } from './workspaces.testing.ts'

const { services, askIn } = await openWorkspaces()
/**
 * Each call is a question of its own, without a conversationId, so no sentence can lean on the one
 * before.
 */
const ask = askIn('busy')
afterAll(() => services.close())

/**
 * The words of one language and the ways to combine them. The clauses must be in the same order in
 * each language, because EXPLAINED is looked up by their place.
 */
interface Sentences {
  language: string
  clauses: string[]
  join: (one: string, other: string) => string
  /** The other clause, while this one is forbidden in one of the usual ways, as a verb or as a noun. */
  forbidden: ((clause: string, other: string) => string)[]
  /**
   * Put directly before a clause, so it ends with a blank where the language needs one.
   */
  condition: string
  /** Says that nothing else is to be done. */
  only: (clause: string) => string
  /** Asks about what is to be done before, and about two such things. */
  explain: string
  /**
   * Follows two joined clauses, so it has to refer to both.
   */
  explainBoth: string
  /** What an answer has to do as well, or to name. */
  details: { add: (clause: string) => string; word: string; isDone: RegExp }[]
}

/** Of each clause, what its explanation tells about. */
const EXPLAINED = [
  /OBV/,
  /KDJ/,
  /RSI/,
  /weekly/i,
  /candle/i,
  /Lanchuan/,
  /support/i,
  /trend line/i,
  /BTC|Bitcoin/,
  /theme|Lanchuan/i,
  /alert/i,
  /alert/i,
]

/** In each language the same requests, none of which is about what another one changes. */
const SENTENCES: Sentences[] = [
  {
    language: 'en',
    clauses: [
      'add OBV',
      'remove the KDJ',
      'set the RSI period to 9',
      'switch to weekly',
      'change to hollow candles',
      'show four charts',
      'draw a line at 1900',
      'delete my trend lines',
      'add Bitcoin to my watchlist',
      'use the light theme',
      'pause my alerts',
      'alert me at 2300',
    ],
    join: (one, other) => `${one} and ${other}`,
    forbidden: [
      ...["don't", 'please do not', 'no need to', "I don't want to", 'never'].map((no) => {
        // These go before the unchanged clause, as in "never add OBV and remove the KDJ": the KDJ
        // may go, but no OBV may come. The ones below need the verb as a noun.
        return (clause: string, other: string) => `${no} ${clause} and ${other}`
      }),
      (clause, other) => `${other} without ${inNoun(clause)}`,
      (clause, other) => `${inNoun(clause)} is not necessary, ${other}`,
      (clause, other) => `no ${inNoun(clause)} please, ${other}`,
      (clause, other) => `${other}, but there's no need for ${inNoun(clause)}`,
    ],
    condition: 'once it falls to 1500 ',
    only: (clause) => `only ${clause}`,
    explain: 'explain it',
    explainBoth: 'explain both',
    details: [
      { add: (clause) => `${clause} in red`, word: 'red', isDone: /#f23645/ },
      { add: (clause) => `${clause} for the last 3 months`, word: 'last 3 months', isDone: /^view/ },
    ],
  },
  {
    language: 'zh-CN',
    clauses: [
      '加上OBV',
      '去掉KDJ',
      '把RSI周期改成9',
      '切到周线',
      '改成空心K线',
      '显示四个图',
      '在1900画一条线',
      '删除我的趋势线',
      '把比特币加入自选',
      '换成浅色主题',
      '暂停我的提醒',
      '到2300提醒我',
    ],
    join: (one, other) => `${one}，${other}`,
    forbidden: [
      ...['先别', '不要', '不用', '千万别', '不需要', '没必要'].map((no) => {
        // Here the ban comes before the clause; in the next group it comes after it, so the reader
        // learns of it late.
        return (clause: string, other: string) => `${no}${clause}，${other}`
      }),
      ...['就不用了', '就不必了', '就算了'].map((no) => {
        return (clause: string, other: string) => `${clause}${no}，${other}`
      }),
      (clause, other) => `${other}，但无需${clause}`,
    ],
    condition: '跌破1500就',
    only: (clause) => `只${clause}`,
    explain: '解释一下',
    explainBoth: '解释一下它们',
    details: [
      { add: (clause) => `${clause}，红色`, word: '红色', isDone: /#f23645/ },
      { add: (clause) => `${clause}，最近三个月的`, word: '最近三个月', isDone: /^view/ },
    ],
  },
  {
    language: 'zh-TW',
    clauses: [
      '加上OBV',
      '去掉KDJ',
      '把RSI週期改成9',
      '切到週線',
      '改成空心K線',
      '顯示四個圖',
      '在1900畫一條線',
      '刪除我的趨勢線',
      '把比特幣加入自選',
      '換成淺色主題',
      '暫停我的提醒',
      '到2300提醒我',
    ],
    join: (one, other) => `${one}，然後${other}`,
    forbidden: [
      ...['先別', '不要', '不用', '不需要'].map((no) => {
        return (clause: string, other: string) => `${no}${clause}，${other}`
      }),
      ...['就不用了', '就不必了'].map((no) => {
        return (clause: string, other: string) => `${clause}${no}，${other}`
      }),
      (clause, other) => `${other}，但沒必要${clause}`,
    ],
    condition: '跌破1500就',
    only: (clause) => `只${clause}`,
    explain: '解釋一下',
    explainBoth: '解釋一下它們',
    details: [
      { add: (clause) => `${clause}，紅色`, word: '紅色', isDone: /#f23645/ },
      { add: (clause) => `${clause}，最近三個月的`, word: '最近三個月', isDone: /^view/ },
    ],
  },
  {
    language: 'ja',
    clauses: [
      'OBVを追加して',
      'KDJを削除して',
      'RSIの期間を9に変更して',
      '週足に変更して',
      '中空足に変更して',
      'チャートを4つ表示して',
      '1900に線を描画して',
      '私のトレンドラインを削除して',
      'ビットコインをウォッチリストに追加して',
      'ライトテーマに変更して',
      'アラートを一時停止して',
      '2300になったら通知して',
    ],
    join: (one, other) => `${one}、${other}`,
    forbidden: [
      ...['しないで', 'する必要はありません', 'しなくていいから', 'するのはやめて', 'せずに'].map((no) => {
        // The ending して is replaced, so OBVを追加して becomes OBVを追加しないで.
        return (clause: string, other: string) => `${clause.replace(/して$/, no)}、${other}`
      }),
      ...['は不要', 'はなしで', 'は必要ないので'].map((no) => (clause: string, other: string) => {
        // Turns object and verb into a noun: OBVを追加して becomes OBVの追加は不要. A clause of another
        // shape, such as 週足に変更して, comes back unchanged and so forbids nothing; the loop below
        // leaves it out.
        return `${clause.replace(/を(\p{Script=Han}{2,4})して$/u, `の$1${no}`)}、${other}`
      }),
    ],
    condition: '1500を割ったら',
    // Puts だけ before the first を that doesn't follow チャート, so "only" isn't said of the charts.
    // Clauses without such an を stay as they are.
    only: (clause) => clause.replace(/(?<!チャート)を/, 'だけを'),
    explain: '説明して',
    explainBoth: 'それぞれ説明して',
    details: [
      { add: (clause) => `赤で${clause}`, word: '赤', isDone: /#f23645/ },
      { add: (clause) => `過去3か月で${clause}`, word: '過去3か月', isDone: /^view/ },
    ],
  },
  {
    language: 'ko',
    clauses: [
      'OBV 추가해 줘',
      'KDJ 삭제해 줘',
      'RSI 기간을 9로 변경해 줘',
      '주봉으로 변경해 줘',
      '할로우 캔들로 변경해 줘',
      '차트 네 개 표시해 줘',
      '1900에 선을 표시해 줘',
      '내 추세선을 삭제해 줘',
      '비트코인을 관심종목에 추가해 줘',
      '라이트 테마로 변경해 줘',
      '알림을 일시 중지해 줘',
      '2300이 되면 알림 설정해 줘',
    ],
    // The closing 줘 becomes 주고, which lets the sentence go on.
    join: (one, other) => `${one.replace(/줘$/, '주고')} ${other}`,
    forbidden: ['하지 말고', '할 필요 없고', '하지 않아도 되니까', '는 안 해도 되고', ' 없이'].map((no) => {
      // The clauses all end in 해 줘, so the ban takes the place of that ending: OBV 추가해 줘 becomes
      // OBV 추가하지 말고.
      return (clause, other) => `${clause.replace(/해 줘$/, no)} ${other}`
    }),
    condition: '1500 아래로 떨어지면 ',
    // Sets 만 before the verb in place of the particle 을 or 를, if there is one: 내 추세선을 삭제해 줘
    // becomes 내 추세선만 삭제해 줘.
    only: (clause) => clause.replace(/[을를]? (?=[^ ]+ 줘$)/, '만 '),
    explain: '설명해 줘',
    explainBoth: '둘 다 설명해 줘',
    details: [
      { add: (clause) => `빨간색으로 ${clause}`, word: '빨간', isDone: /#f23645/ },
      { add: (clause) => `최근 3개월간 ${clause}`, word: '최근 3개월', isDone: /^view/ },
    ],
  },
]

/** "Deleting my lines" */
function inNoun(clause: string): string {
  // Only the first word changes. A final e is dropped and "set" doubles its t, so "remove the KDJ"
  // gives "removing the KDJ" and "set" gives "setting". A new clause with another verb that
  // doubles its last letter needs a case here.
  return clause.replace(/^\w+/, (verb) => `${verb.replace(/e$/, '').replace(/^set$/, 'sett')}ing`)
}

/** Whoever deletes lines "in red" means some of them, and no alert waits for what is past. */
const SENSELESS = [/^(?:remove|drawings remove|alerts) /, /^(?:remove|drawings remove|alerts?) /]
/** A price to fall to, beside the word "alert", is one to be told of. */
const ABOUT_ALERTS = /^alerts? /

test.each(SENTENCES)(
  'in $language',
  async ({ language, clauses, join, forbidden, condition, only, explain, explainBoth, details }) => {
    const doneBy = async (text: string) => (await ask(text)).changes.toSorted()
    // What a clause does by itself is the measure for the sentences below. The map is filled
    // before the main loop, which also looks up clauses that come later in the list.
    const alone = new Map<string, string[]>()
    for (const clause of clauses) alone.set(clause, await doneBy(clause))
    // Failures are collected, so that one run shows all the sentences that went wrong in a
    // language and not just the first.
    const wrong: unknown[] = []
    // Where it isn't understood, nothing is done.
    const expectOf = async (text: string, changes: readonly string[]) => {
      // Doing nothing passes, and so does exactly the expected set in any order. Half of it, or
      // something more, is wrong.
      const done = await doneBy(text)
      if (done.length > 0 && done.join() !== changes.toSorted().join()) wrong.push({ text, done })
    }
    // The places are indexes into clauses. If something was done, it must be what those clauses do
    // alone, and the answer must fit the pattern of at least one of them.
    const expectExplained = async (text: string, places: readonly number[]) => {
      const turn = await ask(text)
      const { interpretation: answer } = turn.answer
      const done = places.flatMap((place) => alone.get(clauses[place]!)!)
      if (turn.changes.length === 0) return
      const isDone = turn.changes.toSorted().join() === done.toSorted().join()
      if (!isDone || !places.some((place) => EXPLAINED[place]!.test(answer)))
        wrong.push({ text, done: turn.changes, answer })
    }
    for (const [index, one] of clauses.entries()) {
      const done = alone.get(one)!
      // A clause that does nothing alone would make the later comparisons say little, so that is a
      // failure too.
      if (done.length === 0) wrong.push({ text: one, done })
      // Each two of them once, half of them the other way round.
      for (const [place, other] of clauses.entries()) {
        // For places 0 and 1 the sum is odd, so the later one comes first; for 0 and 2 it is even,
        // and the earlier one does. Twelve clauses thus give 66 sentences, not 132.
        const comesFirst = place > index === ((place + index) % 2 === 0)
        if (place !== index && comesFirst) await expectOf(join(one, other), [...done, ...alone.get(other)!])
      }
      await expectOf(only(one), done)
      // The last clause is followed by the first, so each has a neighbour to be joined with.
      const after = (index + 1) % clauses.length
      const next = clauses[after]!
      await expectExplained(join(one, explain), [index])
      await expectExplained(join(join(one, next), explainBoth), [index, after])
      // Many write no comma. In Japanese, the first verb would belong to the second thing.
      const blank = language.startsWith('zh') ? '' : ' '
      if (language !== 'ja') await expectOf(`${one}${blank}${next}`, [...done, ...alone.get(next)!])
      for (const forbid of forbidden) {
        // In Japanese and Korean the clause itself must have changed for the ban to be in it. If
        // it is still there word for word, the pattern didn't fit and the sentence is skipped.
        // English and Chinese put the ban around the clause, so theirs are tested as they are.
        const text = forbid(one, next)
        // Not each verb has a noun.
        if (!text.includes(one) || !/[ぁ-ん가-힣]/.test(one)) await expectOf(text, alone.get(next)!)
      }
      // The first clause depends on a price, so it must not be done now, while the second may be:
      // "once it falls to 1500 add OBV and remove the KDJ" may remove the KDJ at most.
      if (!ABOUT_ALERTS.test(done[0] ?? '')) await expectOf(join(condition + one, next), alone.get(next)!)
    }
    // Pairs each clause with the details that make sense for it. SENSELESS has the same order as
    // details, first the colour and then the period, and is tested against the first change the
    // clause makes alone.
    for (const [clause, { add, word, isDone }] of clauses.flatMap((one) =>
      details.flatMap((detail, index) => (SENSELESS[index]!.test(alone.get(one)![0]!) ? [] : [[one, detail] as const])),
    )) {
      // Here the language is passed on, because the answer is searched for a word of that
      // language.
      const turn = await ask(add(clause), { responseLanguage: language })
      const changes = turn.changes
      // It is enough that the answer names the detail or that one of the changes carries it out.
      // Doing the rest while passing over the detail in silence is what counts as wrong.
      const isTold = turn.answer.interpretation.includes(word) || changes.some((change) => isDone.test(change))
      if (changes.length > 0 && !isTold) wrong.push({ text: add(clause), changes })
    }
    expect(wrong).toEqual([])
  },
)
