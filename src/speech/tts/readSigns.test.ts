import { expect, test } from 'vitest';
import { readSigns } from './readSigns.ts';

test.each([
  ['误差是 −0.2，不是-0.5。', '误差是 负0.2，不是负0.5。'],
  ['由 3 − 5 = −2 得出', '由 3 减 5 等于 负2 得出'],
  ['边长 a² + b² ≈ 25', '边长 a的平方 加 b的平方 约等于 25'],
  ['第 3-5 页的 C++ 和 Na+，在 2026-12-31', '第 3-5 页的 C++ 和 Na+，在 2026-12-31'],
  ['光反应 - 在类囊体膜上，净光合比 a - b 小', '光反应 - 在类囊体膜上，净光合比 a减b 小'],
  ['净光合 = 总光合 - 呼吸', '净光合 等于 总光合减呼吸'],
  ['x = −2', 'x = −2'],
])('"%s" is read as "%s"', (text, read) => {
  expect(readSigns(text)).toBe(read);
});
