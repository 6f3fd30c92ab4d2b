import { expect, onTestFinished, test } from 'vitest'
import monitorPageSnapshot from './page-snapshot.page.ts'

test('the copy holds this conversation and nothing private, and the page stays as it was', () => {
  onTestFinished(() => document.body.replaceChildren())
  document.body.innerHTML = `
    <aside>SECRET</aside><a href="/chat/2">SECRET</a><div class="QrCode">SECRET</div>
    <input value="SECRET"><textarea>SECRET</textarea><script type="text/plain">SECRET</script>
    <iframe srcdoc="SECRET"></iframe>
    <template><input value="SECRET"><script>SECRET</script><a href="/?key=SECRET"></a></template>
    <p data-session-id="SECRET">回答<a href="https://a.example/read?key=SECRET">来源</a></p>`
  const before = document.body.innerHTML
  const { documents, omissions } = monitorPageSnapshot()

  expect(documents[0]?.html).not.toContain('SECRET')
  expect(documents[0]?.html).toContain(
    '<aside data-vyr-redacted="navigation"></aside><a data-vyr-redacted="other-conversation"></a>',
  )
  expect(documents[0]?.html).toContain('<p>回答<a href="https://a.example/read">来源</a></p>')
  expect(omissions).toEqual(['frames-not-collected', 'inline-runtime-redacted'])
  expect(document.body.innerHTML).toBe(before)
})
