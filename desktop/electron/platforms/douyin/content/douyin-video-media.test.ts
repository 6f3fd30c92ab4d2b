import { existsSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import type { HttpInit } from '../../../core/http.ts'
import { removePrivateFolder } from '../douyin-private-folders.ts'
import { VIDEO, VIDEO_FILE } from '../testing.ts'
import type { VideoContent } from './douyin-content.ts'
import { loadDouyinVideoMedia } from './douyin-video-media.ts'

const SERVICE = 'https://service.example'
const MEDIA = 'https://media.example/a?signature=1'

/** Other tests have folders in the same place; only this file's videos hold these bytes. */
const FILE = Buffer.concat([VIDEO_FILE, Buffer.from(randomUUID())])

function download(answers: (Response | Error)[], change: object = {}) {
  const requests: [string, HttpInit['redirect']][] = []
  const fetch = async (address: string, init?: HttpInit) => {
    requests.push([address, init?.redirect])
    const answer = answers.shift() ?? new Error('nobody answers')
    if (answer instanceof Error) throw answer
    return answer
  }
  const content = { video: { ...VIDEO, bytes: FILE.length, sha256: '', ...change } } as VideoContent
  return { requests, loading: loadDouyinVideoMedia(content, { apiBase: SERVICE, fetch }) }
}

function inPieces(...pieces: (Uint8Array | Error)[]): Response {
  const pull = (controller: ReadableStreamDefaultController) => {
    const piece = pieces.shift()
    if (piece instanceof Error) controller.error(piece)
    else if (piece) controller.enqueue(piece)
    else controller.close()
  }
  return new Response(new ReadableStream({ pull }, { highWaterMark: 0 }))
}

const redirect = (location: string, status = 302) =>
  new Response(null, { status, headers: { location } })

function leftOver(): string[] {
  const isOurs = (name: string) => {
    try {
      return readFileSync(join(tmpdir(), name, 'video-1.mp4')).includes(FILE.subarray(0, -1))
    } catch {
      return false
    }
  }
  return readdirSync(tmpdir()).filter((name) => name.startsWith('vyr-dyc-video-') && isOurs(name))
}

test('a video follows one redirect, into a file that only its user can read', async () => {
  const body = inPieces(FILE.subarray(0, 5), FILE.subarray(5))
  const { requests, loading } = download([redirect(MEDIA, 307), body])
  const { path, tempDir } = (await loading).videoFile

  expect(requests).toEqual([
    [SERVICE + VIDEO.url, 'manual'],
    [MEDIA, 'error'],
  ])
  expect(readFileSync(path)).toEqual(FILE)
  expect([statSync(tempDir).mode & 0o777, statSync(path).mode & 0o777]).toEqual([0o700, 0o600])
  expect(leftOver()).toHaveLength(1)
  await removePrivateFolder(tempDir)
  expect(existsSync(tempDir)).toBe(false)
})

const whole = () => inPieces(FILE)
const declaring = (length: number) =>
  new Response(FILE, { headers: { 'content-length': String(length) } })
const POSTER = { posterUrl: `/uploads/${'a'.repeat(64)}.png` }

test.each([
  ['a permanent redirect', [redirect(MEDIA, 301)], {}, 'VIDEO_UNAVAILABLE'],
  ['a redirect to http', [redirect('http://media.example/a')], {}, 'VIDEO_SOURCE_UNSUPPORTED'],
  ['a redirect with a login', [redirect('https://me@a.example/')], {}, 'VIDEO_SOURCE_UNSUPPORTED'],
  ['a relative redirect', [redirect('/a')], {}, 'VIDEO_SOURCE_UNSUPPORTED'],
  ['no connection', [new Error('refused')], {}, 'VIDEO_FETCH_FAILED'],
  ['another declared length', [declaring(FILE.length + 1)], {}, 'VIDEO_INVALID'],
  ['one byte too many', [inPieces(FILE, Buffer.of(0))], {}, 'VIDEO_TOO_LARGE'],
  ['one byte too few', [inPieces(FILE.subarray(0, -1))], {}, 'VIDEO_INVALID'],
  ['a body that breaks off', [inPieces(FILE, new Error('reset'))], {}, 'VIDEO_FETCH_FAILED'],
  ['another container', [whole()], { mime: 'video/webm' }, 'VIDEO_FORMAT_UNSUPPORTED'],
  ['another digest', [whole()], { sha256: VIDEO.sha256 }, 'VIDEO_INVALID'],
  [
    'a cover that is gone',
    [whole(), new Response('', { status: 404 })],
    POSTER,
    'IMAGE_UNAVAILABLE',
  ],
])('%s fails, and leaves no file', async (_case, answers, change, code) => {
  await expect(download(answers, change).loading).rejects.toMatchObject({ code: `DYC_${code}` })
  expect(leftOver()).toEqual([])
})
