import { afterEach, expect, test } from 'vitest'
import visibleDraftLinks from './visible-draft-links.page.ts'

afterEach(() => document.body.replaceChildren())

test('only links that a person sees and that are named after drafts count', () => {
  document.body.innerHTML = `
    <a href="https://a.example/1">我的草稿</a>
    <a href="https://a.example/2"><span>草稿箱</span> （3）</a>
    <a href="https://a.example/3">草稿箱使用帮助</a>
    <a href="https://a.example/4" style="visibility: hidden">草稿箱</a>
    <div hidden><a href="https://a.example/5">草稿箱</a></div>
    <a>草稿箱</a>`
  expect(visibleDraftLinks()).toEqual(['https://a.example/1', 'https://a.example/2'])
})
