export { PlaceholderPage as AffixPage } from '../PlaceholderPage.tsx'
