// The text of one self-contained page function, made by tools/page-functions.ts.
declare module '*.page.ts?page' {
  const source: string
  export default source
}
