import { defineConfig } from 'vite';
import solid from 'vite-plugin-solid';

export default defineConfig({
  root: 'src/page',
  base: './',
  publicDir: 'public',
  plugins: [solid()],
  css: {
    postcss: {
      plugins: [
        {
          postcssPlugin: 'hover-by-mouse',
          /** What a finger has tapped last counts as hovered: on a phone no rule holds for that. */
          Once(root, { AtRule }) {
            root.walkRules(/:hover/, (rule) => {
              const { selector } = rule;
              const wrap = (params: string, selector: string) =>
                new AtRule({ name: 'media', params, nodes: [rule.clone({ selector })] });
              // Other states that the rule is for too, such as the focus, stay.
              if (selector.includes(','))
                rule.before(wrap('(hover: none)', selector.replaceAll(':hover', ':hover:not(*)')));
              rule.replaceWith(wrap('(hover: hover)', selector));
            });
          },
        },
      ],
    },
  },
  build: { outDir: '../../dist/page', emptyOutDir: true, target: 'es2022', chunkSizeWarningLimit: 1500 },
});
