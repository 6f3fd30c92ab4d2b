import { describe, expect, test } from 'vitest'
import type { PageDomSnapshot } from '../../observer-contract.ts'
import { ask, frameOf, showPage } from '../testing.ts'

const PAGE = 'https://a.example/write?token=hush#hush'

const snapshot = (platformKey = 'zhihu', snapshotVersion?: number) =>
  ask(platformKey, { snapshot: true, snapshotVersion }) as PageDomSnapshot

describe('a snapshot', () => {
  test.each([
    ['<input type="password" value="hush">', '<input type="password">'],
    ['<textarea name="verify">hush</textarea>', '<textarea name="verify">[REDACTED]</textarea>'],
    [
      '<p data-session-key="hush" title="Bearer hush==">字</p>',
      '<p title="Bearer [REDACTED]">字</p>',
    ],
    ['<a href="https://u:hush@b.example/a?hush#hush"></a>', '<a href="https://b.example/a"></a>'],
    ['<a href="javascript:hush"></a>', '<a href=""></a>'],
    [
      String.raw`<script>a = { 'myToken' : 'a\'hush', b: 1 }</script>`,
      `a = { 'myToken' : "[REDACTED]", b: 1 }`,
    ],
    ['<script type="application/JSON">["hush"]</script>', '[runtime JSON omitted]'],
    ['<p>session_id="hush"</p>', '<p>session_id="[REDACTED]"</p>'],
    [
      '<p class="QRcode">hush</p>',
      '<p class="QRcode" data-vyr-redacted="verification-or-overlay"></p>',
    ],
    ['<p id="vyr-publishing-error">hush</p>', 'data-vyr-redacted'],
    ['<template><input value="hush"></template>', '<template><input></template>'],
  ])('redacts %s', async (html, kept) => {
    await showPage(PAGE, html)
    const { documents } = snapshot()
    expect(documents).toMatchObject([
      { frame: 0, url: 'https://a.example/write', truncated: false },
    ])
    expect(documents[0]?.html).toContain(kept)
    expect(documents[0]?.html).not.toContain('hush')
  })

  test('takes readable frames up to its limit and names what it leaves out', async () => {
    const frames = frameOf('id="verify"', 'hush') + frameOf('sandbox') + frameOf('').repeat(15)
    await showPage(PAGE, `<p></p>${frames}`)
    document.querySelector('p')?.attachShadow({ mode: 'open' })
    const { documents, omissions } = snapshot()
    expect(documents.map(({ frame }) => frame)).toEqual([0, 1, 2, 3, 4, 5, 6, 7, 8])
    expect(JSON.stringify(documents)).not.toContain('hush')
    expect(omissions.filter((omission) => omission !== 'script-discovery-limit')).toEqual([
      'shadow-dom-not-serialized',
      'verification-frame-redacted',
      'cross-origin-frame',
      'document-size-limit',
      'frame-count-limit',
    ])
  })

  test('cuts a large page, unless it is asked for the second version', async () => {
    await showPage(PAGE, `<p hidden>${'x'.repeat(2_200_000)}</p>`)
    const [cut] = snapshot().documents
    expect([cut?.html.length, cut?.truncated]).toEqual([2_097_152, true])
    expect(snapshot('zhihu', 2).documents[0]?.truncated).toBe(false)
  })

  test("keeps the body of Bilibili's list, but no challenge in it", async () => {
    const list = 'https://member.bilibili.com/opus/management/opus'
    await showPage(list, '<p>专栏</p><p class="geetest_box">hush</p>')
    document.body.className = 'risk-captcha-adapt'
    expect(snapshot('bilibili').documents[0]?.html).toMatch(/专栏(?!.*hush)/su)
    expect(snapshot('zhihu').documents[0]?.html).not.toContain('专栏')
  })
})

describe('the diagnostic', () => {
  const TITLE = '<input placeholder="请输入标题">'
  const BODY = '<div contenteditable="true">字<p contenteditable="true">字</p></div>'

  test.each([
    ['fields-present', TITLE + BODY],
    ['fields-ambiguous', TITLE + BODY + BODY],
    ['body-readonly', `${TITLE}<textarea id="content" readonly></textarea>`],
    ['fields-hidden', frameOf('style="opacity: 0"', TITLE + BODY)],
    ['title-missing', BODY],
    ['body-missing', TITLE],
    ['both-missing', '<input type="hidden" id="title">'],
  ])('observes %s', async (observation, html) => {
    await showPage(PAGE, html)
    expect(ask('zhihu', { diagnostic: true })).toMatchObject({ observation })
  })

  test('counts the parts of an editor and tells none of its words', async () => {
    const body = `<div class="tiptap" contenteditable>hush<img><p>VYR配图${'a'.repeat(32)}_0</p></div>`
    const tools =
      '<input type="file" hidden><button title="插图">图</button><p role="dialog">审核中</p>'
    await showPage(PAGE, TITLE + tools + frameOf('', body) + frameOf('sandbox'))
    const answer = ask('zhihu', { diagnostic: true })
    expect(answer).toMatchObject({
      observation: 'fields-present',
      frameCount: 2,
      unreadableFrames: 1,
      fileInputs: 1,
      visibleFileInputs: 0,
      visibleImageButtons: 1,
      imageCount: 1,
      pendingImages: 1,
      markerCount: 1,
      dialogCount: 1,
      pendingBadges: 1,
      proseMirrorEditor: true,
      iframeEditor: true,
      scanTruncated: false,
    })
    expect(JSON.stringify(answer)).not.toContain('hush')
  })

  test('looks at no more than 256 elements of a kind', async () => {
    await showPage(PAGE, `${'<p>已发布</p>'.repeat(256)}<p>审核中</p>`)
    expect(ask('zhihu', { diagnostic: true })).toMatchObject({
      publishedBadges: 256,
      pendingBadges: 0,
      scanTruncated: true,
    })
  })
})
