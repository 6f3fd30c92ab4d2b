import { element, onTrusted, pageData } from './page-kit.ts'

const back = pageData() as string | null

onTrusted(element('button'), 'click', () => {
  if (back) location.replace(back)
  else parent.postMessage('challenge-passed', '*')
})
