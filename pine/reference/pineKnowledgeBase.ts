/*
 * Builds the downloadable function reference as one plain text, in Chinese for the cn edition and
 * in English for the global one. The fixed sentences come from a table by language, the
 * descriptions from the parsed rows grouped by namespace, and the two closing name lists from the
 * caller. Each part is an array of lines, and these are joined only once, at the end.
 */
import { byEdition } from '#packages/core/markets/edition.ts'
import { FUNCTIONS_BY_MODULE, type DocLanguage, type PineFunctionDoc } from './functionTable.ts'

const RULE = '='.repeat(80)

/**
 * Both languages need the same keys, because the builder reads them through `TEXTS[language]`. The
 * titles with a count are functions, since the number stands at a different place in each
 * sentence.
 */
const TEXTS = {
  zh: {
    title: 'Kestrune Pine 函数知识库',
    introduction: [
      '脚本以 //@version=5 和一个 indicator() 或 strategy() 声明开头，从最早一根已加载的 K 线起逐根执行。',
      '签名中，"名称?" 表示可选参数，"名称=" 表示只能按名称传入的参数，没有括号的名称是变量。',
      '空值写作 na。类型不对的参数会得到 na，而不是错误。运行时错误只结束当前 K 线的计算。',
      'ta、math 和 str 的多数函数也可以省略命名空间，如 sma(close, 20)。',
    ],
    bareNames: '全局函数',
    functions: (count: number) => `动态函数列表（${count} 个）`,
    functionsNote: ['以下是当前引擎版本注册的全部函数名称，与上文的说明一致。'],
    indicators: (count: number) => `内置指标列表（${count} 个）`,
    indicatorsNote: ['以下指标类型内置于图表。', 'Pine 脚本可通过 ta 函数得到相同的计算，数值一致。'],
    end: 'Kestrune Pine 引擎函数参考文档到此结束',
  },
  en: {
    title: 'Kestrune Pine function reference',
    introduction: [
      'A script begins with //@version=5 and one indicator() or strategy() declaration. It runs once for each loaded bar, oldest first.',
      'In a signature, "name?" is optional, "name=" can be given by name only, and a name without parentheses is a variable.',
      'A missing value is na. An argument of the wrong kind gives na, not an error. A runtime error ends only the current bar.',
      'Most functions of ta, math and str also work without their namespace, as in sma(close, 20).',
    ],
    bareNames: 'Global functions',
    functions: (count: number) => `Dynamic function list (${count})`,
    functionsNote: [
      'These are all function names registered by the current engine version, and they match the descriptions above.',
    ],
    indicators: (count: number) => `Built-in indicator list (${count})`,
    indicatorsNote: [
      'These indicator types are built into the chart.',
      'Pine scripts reach the same calculations through the ta functions, with identical values.',
    ],
    end: 'End of the Kestrune Pine engine function reference',
  },
}

/** The downloadable reference, in the edition's language. */
export function buildPineKnowledgeBaseText(
  functionNames: readonly string[],
  indicatorTypes: readonly string[] = [],
): string {
  const language = byEdition<DocLanguage>({ cn: 'zh', global: 'en' })
  const texts = TEXTS[language]
  const heading = (title: string) => ['', RULE, title, RULE]
  // All names go on one line, in the caller's order.
  const list = (title: string, notes: string[], names: readonly string[]) => [
    ...heading(title),
    '',
    ...notes,
    '',
    names.join(', '),
  ]
  // The modules follow the order in which the rows first name them. Bare functions such as `nz`
  // have the empty module, which is falsy and so gets the `bareNames` title.
  const modules = [...FUNCTIONS_BY_MODULE].flatMap(([module, docs]) => [
    ...heading(module || texts.bareNames),
    ...docs.flatMap((doc) => describe(doc, language)),
  ])
  // Without indicator types their whole section is left out, while the function list appears even
  // with a count of 0. The last empty string ends the text with a line break.
  return [
    texts.title,
    '',
    ...texts.introduction,
    ...modules,
    ...list(texts.functions(functionNames.length), texts.functionsNote, functionNames),
    ...(indicatorTypes.length > 0
      ? list(texts.indicators(indicatorTypes.length), texts.indicatorsNote, indicatorTypes)
      : []),
    ...heading(texts.end),
    '',
  ].join('\n')
}

function describe({ signature, description, params }: PineFunctionDoc, language: DocLanguage): string[] {
  // A default is a string, so "0" is truthy and stays: `size` of `array.new_float` begins with
  // "size: int = 0". A missing default or meaning is filtered out.
  const parameterLines = params.map(({ name, type, defaultValue, description: meaning }) =>
    [`    ${name}: ${type}`, defaultValue && ` = ${defaultValue}`, meaning && ` · ${meaning[language]}`]
      .filter(Boolean)
      .join(''),
  )
  return ['', signature, `  ${description[language]}`, ...parameterLines]
}
