export { PlaceholderPage as ImageTextCreatePage } from '../PlaceholderPage.tsx'
