export { PlaceholderPage as ImageTextWorksPage } from '../PlaceholderPage.tsx'
