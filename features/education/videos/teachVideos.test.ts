/*
 * Checks the table of films against the files on disk, then the two helpers that turn a byte count
 * and a failure into text. The file paths are relative, so the tests have to run from the
 * project's root.
 */
import { statSync } from 'node:fs'
import { expect, test } from 'vitest'
import { HttpError } from '#packages/core/http/HttpError.ts'
import { filmUrl, TEACH_FILMS } from '#packages/core/wire/teachVideos.ts'
import { formatVideoFileSize, teachVideoErrorMessage } from './teachVideos.ts'

const AGENT_FILM = 'public/teachvideo/20261001/agent-intro-2-1849e770258f.mp4'

test('the table of films tells the size of each file', () => {
  // The size is read from the disk, so a film that is replaced without its table entry fails here.
  // Of the length only the type is checked.
  const sizeOf = (path: string) => ({ fileSize: statSync(path).size, durationSec: expect.any(Number) })
  expect(TEACH_FILMS).toEqual({
    'strategy-backtest': sizeOf('features/education/videos/strategy-backtest.mp4'),
    'agent-intro-2': sizeOf(AGENT_FILM),
    'learning-indicators': sizeOf(`public${filmUrl('learning-indicators')}`),
    'learning-stock-picker': sizeOf(`public${filmUrl('learning-stock-picker')}`),
    'learning-replay': sizeOf(`public${filmUrl('learning-replay')}`),
  })
})

// The units are binary: 51_111_622 / 1_048_576 is 48.74, which gives 48.7MB. Only gigabytes get
// two decimals.
test.each([
  [undefined, ''],
  [0, ''],
  [1024, '1.0KB'],
  [1_087_607, '1.0MB'],
  [51_111_622, '48.7MB'],
  [2 ** 31, '2.00GB'],
])('%s bytes are %j', (bytes, text) => {
  expect(formatVideoFileSize(bytes)).toBe(text)
})

/**
 * Gives the bare key back, so the rows below can name the key that was chosen and not a
 * translation.
 */
const t = (key: string) => key.replace('panelExtras.teachVideo.', '')

// The damaged reply and the cut network are recognised by their code alone, and the 503 by its
// status, since their messages say nothing that a pattern matches.
test.each<[name: string, error: unknown, text: string]>([
  [
    'an answer that is no JSON',
    new HttpError('The reply was damaged', { code: 'INVALID_JSON', status: 200 }),
    'errorEmpty',
  ],
  ['a path that is unknown', new HttpError('HTTP 404', { status: 404 }), 'errorEmpty'],
  ['a cut network', new HttpError('', { code: 'NETWORK_ERROR', status: 0 }), 'errorNetwork'],
  ['a slow service', new Error('The request hit its timeout'), 'errorNetwork'],
  ['a broken service', new HttpError('', { status: 503 }), 'errorUnavailable'],
  ['another reason', new Error('Too many films'), 'Too many films'],
  ['no reason', 'thrown text', 'errorGeneric'],
])('a list that fails by %s', (_name, error, text) => {
  expect(teachVideoErrorMessage(error, t)).toBe(text)
})
