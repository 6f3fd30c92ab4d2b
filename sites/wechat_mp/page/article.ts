/** A public article loads each image only when it is scrolled into view. */
const BLANK = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="480" height="360"/>`

const loader = new IntersectionObserver((entries) => {
  for (const { target, isIntersecting } of entries) {
    if (!isIntersecting) continue
    loader.unobserve(target)
    target.setAttribute('src', `${target.getAttribute('data-src')}&wx_lazy=1`)
  }
})

for (const image of document.querySelectorAll<HTMLImageElement>('img[data-src]')) {
  image.src = BLANK
  loader.observe(image)
}
