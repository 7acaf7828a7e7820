/*
 * Checks the canvas routes from the outside: requests go through the test services, and only
 * replies, error codes and later reads are looked at. Each test calls start() for services and a
 * newly registered account, then works through the helpers that it returns. Several tests depend
 * on the first list of an account, because that request is what puts the two official canvases
 * into it. The cases cover creation, language, versions, refusals, ownership, the limit on
 * canvases and the catalogue.
 */
import { expect, test } from 'vitest'
import { startTestServices } from '#local-services/services.testing.ts'
import { newBlock } from '#packages/core/canvas/CanvasBlock.ts'
import type { FieldCatalog } from '#packages/core/canvas/FieldCatalog.ts'
import type { ReviewCanvas, ReviewCanvasLibrary } from '#packages/core/canvas/ReviewCanvas.ts'
import { REVIEW_CANVASES_ROOT as ROOT } from '#packages/core/wire/reviewCanvases.ts'

async function start() {
  const services = await startTestServices()
  const { token } = await services.register()
  // Gives the data of a successful reply, while `outcome` gives status and code as one string,
  // such as '404 REVIEW_WORKFLOW_NOT_FOUND', for requests that should fail.
  const call = <Data>(path: string, method: string, body?: unknown) =>
    services.call<Data>(ROOT + path, { token, method, body })
  const outcome = (path: string, method: string, body?: unknown) =>
    services.outcome(ROOT + path, { token, method, body })
  const list = async () => (await call<{ items: ReviewCanvas[] }>('', 'GET')).items
  // Each call takes a new request id unless the test passes one, so plain calls make separate
  // canvases and equal ids count as a repeated request.
  const create = (requestId = crypto.randomUUID() as string) =>
    call<ReviewCanvas>('', 'POST', { requestId, source: 'blank', presetId: null, draft: null })
  return { services, token, call, outcome, list, create }
}

test('a new account has the official canvases, and a deleted one stays away until it is asked for', async () => {
  const { call, list } = await start()
  const official = await list()
  expect(official.map(({ presetId, problems }) => ({ presetId, problems }))).toEqual([
    { presetId: 'my-holdings', problems: [] },
    { presetId: 'strong-leads', problems: [] },
  ])
  await call(`/${official[0]!.id}`, 'DELETE')
  // This list runs the same welcome as the first one, so it shows that the welcome doesn't bring
  // back what was deleted.
  expect((await list()).map(({ presetId }) => presetId)).toEqual(['strong-leads'])
  await call('', 'POST', { requestId: 'a', source: 'preset', presetId: 'my-holdings', draft: null })
  // The restored canvas gets a new place at the end instead of its old one at the front.
  expect((await list()).map(({ presetId }) => presetId)).toEqual(['strong-leads', 'my-holdings'])
})

test('an official canvas speaks the reader’s language until somebody changes it', async () => {
  const { services, token, list } = await start()
  const [{ id }] = (await list()) as [ReviewCanvas]
  const read = async (language: string) => {
    const headers = { 'Accept-Language': language }
    const { name, blocks, version } = await services.call<ReviewCanvas>(`${ROOT}/${id}`, { token, headers })
    return { name, prompt: blocks.at(-1)!.prompt, blocks, version }
  }
  const english = await read('en')
  expect(english).toMatchObject({ name: 'My holdings', prompt: 'Which are near my stop or my target price?' })
  expect(await read('ja')).toMatchObject({ name: '保有銘柄', prompt: '損切り価格や目標価格に近い銘柄は？' })
  // Always saves in English and with the version read at the start. The second save can only
  // succeed because the first one leaves the version alone.
  const save = async (name: string) => {
    const body = { baseVersion: english.version, name, blocks: english.blocks }
    await services.call(`${ROOT}/${id}`, { token, method: 'PUT', body, headers: { 'Accept-Language': 'en' } })
  }
  // Same name and same blocks: nothing has changed, so the version stays and a Japanese reader
  // still gets the Japanese texts.
  await save(english.name)
  expect(await read('ja')).toMatchObject({ name: '保有銘柄', version: english.version })
  await save('Mine')
  // One changed name fixes the whole canvas in the language it was saved in. The prompt is now
  // English for a Japanese reader too, although nobody edited it.
  expect(await read('ja')).toMatchObject({ name: 'Mine', prompt: english.prompt })
})

test('a repeated request makes no second canvas', async () => {
  const { call, list, create } = await start()
  const [one, again] = [await create('same'), await create('same')]
  expect(again).toEqual(one)
  // The two official canvases and the one made here: 3, where a second creation would give 4.
  expect(await list()).toHaveLength(3)
  await call(`/${one.id}`, 'DELETE')
  // A request id stands for its canvas only as long as that exists. After the deletion the same id
  // makes a new one.
  expect((await create('same')).id).not.toBe(one.id)
})

test('of two changes from one version, the later gets the stored canvas to choose from', async () => {
  const { services, token, call, create } = await start()
  const { id, version, blocks } = await create()
  // Both changes name the version they were made from, so the second is out of date as soon as the
  // first has raised the stored version by one.
  const save = (name: string) => ({ baseVersion: version, name, blocks })
  const saved = await call<ReviewCanvas>(`/${id}`, 'PUT', save('Mine'))
  expect(saved.version).toBe(version + 1)
  // Uses `ask` for the plain response, since the body of the refusal is what matters here: it has
  // to carry the stored canvas.
  const reply = await services.ask(`${ROOT}/${id}`, { token, method: 'PUT', body: save('Theirs') })
  expect(await reply.json()).toMatchObject({
    error: { code: 'REVIEW_WORKFLOW_CONFLICT', details: { current: { name: 'Mine', version: version + 1 } } },
  })
})

test('an unfinished canvas is stored, and says what is missing', async () => {
  const { call, create } = await start()
  const { id, version } = await create()
  const blocks = [newBlock([], 'sector'), newBlock([], 'sort'), newBlock([], 'prompt')]
  const { problems } = await call<ReviewCanvas>(`/${id}`, 'PUT', { baseVersion: version, name: '', blocks })
  // Problems come in the order of the blocks and name them by uid. The empty name is accepted
  // without a problem of its own.
  expect(problems.map(({ uid, code }) => ({ uid, code }))).toEqual([
    { uid: blocks[0]!.uid, code: 'sectorMissing' },
    { uid: blocks[1]!.uid, code: 'sortMissing' },
    { uid: blocks[2]!.uid, code: 'promptBlank' },
  ])
})

test('what can’t be a canvas is refused, and nothing of it is stored', async () => {
  const { call, outcome, create } = await start()
  const { id, version, blocks } = await create()
  // One block of an unknown kind among valid ones has to refuse the whole request, not just drop
  // that block.
  const body = { baseVersion: version, name: 'x', blocks: [...blocks, { uid: 'z', kind: 'magic' }] }
  expect(await outcome(`/${id}`, 'PUT', body)).toBe('400 REVIEW_WORKFLOW_BAD_INPUT')
  expect(await call(`/${id}`, 'GET')).toMatchObject({ version, blocks })
})

test('nobody finds somebody else’s canvas, by whatever call', async () => {
  const { services, create } = await start()
  const { id, version, blocks } = await create()
  // A second account, whose token is used for all the calls below on the first account's canvas.
  const { token } = await services.register()
  const outcomes = [
    await services.outcome(`${ROOT}/${id}`, { token }),
    await services.outcome(`${ROOT}/${id}`, { token, method: 'PUT', body: { baseVersion: version, name: '', blocks } }),
    await services.outcome(`${ROOT}/${id}`, { token, method: 'DELETE' }),
    await services.outcome(`${ROOT}/__proto__`, { token }),
  ]
  // A set with one member means that all four replies were the same, so a canvas of somebody else
  // can't be told from an id that doesn't exist. The id `__proto__` would show a lookup that finds
  // inherited properties of an object.
  expect(new Set(outcomes)).toEqual(new Set(['404 REVIEW_WORKFLOW_NOT_FOUND']))
})

test('an account keeps 50 canvases', async () => {
  const { services, token, create, list } = await start()
  // Has to come first: it adds the two official canvases, which is why the count starts at 2. The
  // loop then makes 48 more (2 to 49), which fills all 50 places before the refused request.
  await list()
  for (let made = 2; made < 50; made++) await create()
  const body = { requestId: 'one more', source: 'blank' }
  expect(await services.outcome(ROOT, { token, body })).toBe('409 REVIEW_WORKFLOW_CANVAS_LIMIT')
})

test('library and catalogue fit together in every language', async () => {
  const { services, token } = await start()
  for (const language of ['zh-CN', 'zh-TW', 'en', 'ja', 'ko']) {
    const headers = { 'Accept-Language': language }
    const catalog = await services.call<FieldCatalog>(`${ROOT}/catalog`, { token, headers })
    const library = await services.call<ReviewCanvasLibrary>(`${ROOT}/library`, { token, headers })
    // The group and subgroup together are the key, so a field that names a real subgroup under the
    // wrong group is found as well.
    const places = new Set(catalog.groups.flatMap(({ id, subgroups }) => subgroups.map((own) => `${id} ${own.id}`)))
    expect(catalog.fields.filter(({ group, subgroup }) => !places.has(`${group} ${subgroup}`))).toEqual([])
    expect(catalog.quick.every(({ leaf }) => catalog.fields.some(({ id }) => id === leaf.field.id))).toBe(true)
    const names = catalog.fields.map(({ name }) => name)
    // Keeps empty names and every repetition: for A, B, A the last A has index 2 but indexOf gives
    // 0, so it stays. Comparing with an empty list makes a failure show the names themselves.
    expect(names.filter((name, index) => !name || names.indexOf(name) !== index)).toEqual([])
    expect(library.sectors.length).toBeGreaterThan(10)
    expect(library.kinds.prompt.prompt!.starters.every(({ text }) => library.officialPrompts.includes(text))).toBe(true)
  }
})
