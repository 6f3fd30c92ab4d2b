import { AnswerLost, type Site } from '../server.ts'

export interface Post {
  title: string
  body: string
  image: { name: string; bytes: number } | undefined
}

/** What the site has taken. Kept apart from its pages, so that a test reads it without them. */
export class PracticeModel {
  readonly posts: Post[] = []
  /** The next post is taken, but the browser never hears of it. */
  loseNextAnswer = false

  publish(post: Post): Response {
    this.posts.push(post)
    if (this.loseNextAnswer) {
      this.loseNextAnswer = false
      throw new AnswerLost()
    }
    return Response.json({ number: this.posts.length })
  }
}

/**
 * The smallest site with an editor: title, text, picture, one button. It takes input only from a
 * person's hands, as far as a page can tell, and shows how to build a stand-in of an outside site.
 */
export function practiceEditor(model: PracticeModel): Site {
  return {
    hosts: ['editor.practice.example'],
    async fetch(request) {
      if (request.method !== 'POST') {
        return new Response(PAGE, { headers: { 'content-type': 'text/html; charset=utf-8' } })
      }
      const form = await request.formData()
      const image = form.get('image')
      return model.publish({
        title: String(form.get('title')),
        body: String(form.get('body')),
        image: image instanceof File ? { name: image.name, bytes: image.size } : undefined,
      })
    },
  }
}

const PAGE = `<!doctype html>
<html lang="zh">
<title>练习编辑器</title>
<style>body { font: 16px sans-serif; margin: 40px } [contenteditable] { min-height: 120px; border: 1px solid }</style>
<p><input id="title" placeholder="标题"></p>
<div id="body" contenteditable></div>
<p><button id="picture">添加图片</button> <span id="picture-name"></span></p>
<p><button id="publish">发布</button> <output id="state"></output></p>
<script>
  let byHand = true
  let image
  const $ = (id) => document.getElementById(id)
  for (const type of ['input', 'click']) {
    addEventListener(type, (event) => { byHand &&= event.isTrusted }, true)
  }
  $('picture').onclick = () => {
    const chooser = Object.assign(document.createElement('input'), { type: 'file', accept: 'image/*' })
    chooser.onchange = () => {
      image = chooser.files[0]
      $('picture-name').textContent = image.name
    }
    chooser.click()
  }
  $('publish').onclick = async () => {
    if (!byHand) return ($('state').textContent = '操作异常')
    $('state').textContent = '发布中'
    const form = new FormData()
    form.set('title', $('title').value)
    form.set('body', $('body').innerText)
    if (image) form.set('image', image)
    try {
      const reply = await fetch('/posts', { method: 'POST', body: form })
      $('state').textContent = '已发布 ' + (await reply.json()).number
    } catch {
      $('state').textContent = '网络异常'
    }
  }
</script>`
