import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'
import { demoService } from './service/vite-plugin.ts'

export default defineConfig({
  root: 'web',
  plugins: [react(), tailwindcss(), demoService()],
  build: {
    outDir: 'dist',
    emptyOutDir: true,
    // The console's content policy allows fonts and images from files, not from inlined data.
    assetsInlineLimit: 0,
    rolldownOptions: {
      output: {
        assetFileNames: ({ names }) =>
          names[0]?.endsWith('.woff2')
            ? 'fonts/[name]-[hash][extname]'
            : 'assets/[name]-[hash][extname]',
      },
    },
  },
})
