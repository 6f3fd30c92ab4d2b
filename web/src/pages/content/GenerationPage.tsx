export { PlaceholderPage as GenerationPage } from '../PlaceholderPage.tsx'
