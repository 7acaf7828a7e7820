// Words that go around a request and name nothing: politeness, order, time and reference.
import { anyWordOf, withoutWords } from '#local-services/operations/agent/answerer/words.ts'

const FILLERS = anyWordOf({
  'zh-CN':
    '然后|接着|最后(?=[把再请将])|顺便|顺手|另外|还有|同时|还是|暂时|临时|现在|马上|立刻|赶紧|直接|统统|通通|一并|一起|一下|一会儿|那么|那些|那几|这些|这几|好的|算了|能不能|可不可以|可以|能否|帮我|帮忙|麻烦你|麻烦|劳驾|烦请|谢谢|想要|我要|图上|图里|图中|图表上|屏幕上|出来|起来|回来|给我|再|也|先|还|都|全|就|把|将|请|能|吧|呗|啊|哦|噢|嘛|呢|啦|了|吗|的|给|让|它们|它|那|这|个|条|根|些|几|想|要|我|你|掉|来|去|在|好|和|跟|与|一|最[后後](?=[把再请請将])|萤幕上|喔|牠',
  en: "please|pls|plz|kindly|can|could|would|will|you|u|ya|also|and|then|now|ok|okay|just|so|simply|for me|for now|for a moment|for a minute|for a sec|for a bit|a bit|a little|again|quickly|quick|too|as well|thanks|thank you|thank|thx|hey|the|a|an|all|my|of|on|from|in|to|it|them|these|those|that|this|there|here|up|out|away|back|both|every|me|we|i|i'd|i’d|want|need|have|has|had|like|let|let's|let’s|get|is|are|was|be|been|do|go|mate|sir|lol|man|bro|screen|chart|charts",
  ja: 'お願いします|お願い|ください|下さい|もらえますか|くれますか|それから|そして|あとは|あと|いったん|一旦|とりあえず|ちょっと|今は|今|もう一度|もう|また|やっぱり|やっぱ|それと|それ|この|その|全部|すべて|チャートの|チャート|私の|して|しといて|といて|しておいて|おいて|いる|ある|だけ|です|ます|から|まで|よう|は|を|が|に|の|で|と|も|て|た|よ|ね|な|現在',
  ko: '해 주고|해주고|주고|해 주세요|해주세요|해 줘|해줘|해 줄래|해줄래|주세요|줘요|줘|해요|해|그리고|그다음|이제|지금|잠깐|잠시|좀|다시|전부|모두|모든|다|도|만|이|그|저|거|것|내가|내|제|은|는|가|을|를|에|의|로|으로|하고|고|차트에|차트',
})

/** Whether a text says nothing besides the known words. Whatever is left may narrow the request, or name something else. */
export function saysOnly(text: string, ...known: readonly RegExp[]): boolean {
  // Without a space between them, two known words may share a character.
  const rest = withoutWords(text, ...known, FILLERS)
  return rest === text ? !/[\p{L}\d]/u.test(rest) : saysOnly(rest, ...known)
}
