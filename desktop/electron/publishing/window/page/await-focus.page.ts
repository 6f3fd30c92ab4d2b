/** Whether the page has the keyboard once it has been painted: only then are its boxes where they seem. */
export default async function awaitFocus(): Promise<boolean> {
  await nextFrame()
  await nextFrame()
  return document.hasFocus()
}

function nextFrame(): Promise<number> {
  return new Promise((resolve) => {
    requestAnimationFrame(resolve)
  })
}
