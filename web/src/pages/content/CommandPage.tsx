export { PlaceholderPage as CommandPage } from '../PlaceholderPage.tsx'
