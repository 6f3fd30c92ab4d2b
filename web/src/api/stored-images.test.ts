import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest'
import { getSessionToken, setSession } from '../session/session-store.ts'
import { storedImages } from './stored-images.ts'
import { recordRequests } from './testing/sent-requests.ts'

const { articleAsset, brandAsset } = storedImages
const OWNED = `/uploads/${'0f'.repeat(32)}.png`
const MIB = 1024 * 1024

const page = location.href
beforeAll(() => history.replaceState(null, '', '/login'))
afterAll(() => history.replaceState(null, '', page))
afterEach(() => {
  vi.unstubAllGlobals()
  localStorage.clear()
})

const signIn = () => setSession('token', { id: 'u1', username: 'ada', role: 'user' })

function imageOf(bytes: number, type = 'image/png'): Response {
  return new Response(new Uint8Array(bytes), { headers: { 'Content-Type': type } })
}

test('a brand image is read with the token and nothing else', async () => {
  signIn()
  const fetch = vi.fn<typeof window.fetch>(async () => imageOf(3))
  vi.stubGlobal('fetch', fetch)
  const image = await brandAsset(OWNED)
  expect([image.type, image.size]).toEqual(['image/png', 3])
  expect(fetch.mock.calls).toEqual([
    [
      OWNED,
      {
        headers: { Authorization: 'Bearer token' },
        credentials: 'omit',
        redirect: 'error',
        cache: 'no-store',
        signal: undefined,
      },
    ],
  ])
})

test.each([
  ['a foreign address', 'https://images.example/a.png', '品牌图片地址无效'],
  ['a page', OWNED, '品牌图片内容无效，请重新上传', imageOf(3, 'text/html')],
  ['an empty file', OWNED, '品牌图片内容无效，请重新上传', imageOf(0)],
  ['a missing one', OWNED, '图片不存在或没有访问权限', new Response('', { status: 404 })],
  ['a failure', OWNED, '品牌图片读取失败，请重试', new Response('', { status: 500 })],
])('no brand image: %s', async (_what, path, message, reply = new Response()) => {
  signIn()
  recordRequests(() => reply)
  await expect(brandAsset(path)).rejects.toThrow(message)
})

test('images of a website’s design and of articles may be larger', async () => {
  signIn()
  recordRequests(() => imageOf(6 * MIB))
  await expect(brandAsset(OWNED)).rejects.toThrow('品牌图片内容无效')
  expect((await brandAsset(OWNED, { websiteDesign: true })).size).toBe(6 * MIB)
  expect((await articleAsset(OWNED)).size).toBe(6 * MIB)
  recordRequests(() => imageOf(9 * MIB))
  await expect(articleAsset(OWNED)).rejects.toThrow('文章配图内容无效')
})

test('a refused token ends the session for brand images only', async () => {
  await expect(brandAsset(OWNED)).rejects.toMatchObject({ status: 401 })
  signIn()
  recordRequests(() => new Response('', { status: 401 }))
  await expect(articleAsset(OWNED)).rejects.toThrow('文章配图读取失败')
  expect(getSessionToken()).toBe('token')
  await expect(brandAsset(OWNED)).rejects.toThrow('品牌图片读取失败，请重试')
  expect(getSessionToken()).toBeUndefined()
})

test('an article image gets the token only if it may be the user’s own', async () => {
  signIn()
  const requests = recordRequests(({ headers }) =>
    headers.authorization ? imageOf(3) : new Response('', { status: 403 }),
  )
  expect((await articleAsset(OWNED)).size).toBe(3)
  await expect(articleAsset('/uploads/cover.png')).rejects.toThrow('文章配图读取失败')
  expect(requests.map(({ line, headers }) => [line, headers.authorization])).toEqual([
    [`GET ${OWNED}`, undefined],
    [`GET ${OWNED}`, 'Bearer token'],
    ['GET /uploads/cover.png', undefined],
  ])
})
