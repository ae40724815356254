/**
 * The same cards and lines on a canvas with nothing around it: no layout, no text to break, no shadows. What a map takes
 * beyond that is the program's own, on any machine and however busy it is. Runs in the browser, so it refers to nothing
 * outside.
 */
export function drawBareCards(count: number, rounds = 9): number {
  const canvas = document.createElement('canvas');
  canvas.width = 1400;
  canvas.height = 900;
  const context = canvas.getContext('2d')!;
  const draw = () => {
    context.reset();
    context.scale(0.1, 0.1);
    for (let i = 0; i < count; i++) {
      const x = (i % 50) * 280;
      const y = Math.floor(i / 50) * 90;
      context.beginPath();
      context.moveTo(x, y);
      context.bezierCurveTo(x - 40, y, x - 40, y + 90, x - 80, y + 90);
      context.strokeStyle = '#b7af9e';
      context.stroke();
      context.beginPath();
      context.roundRect(x, y, 240, 70, 14);
      context.fillStyle = '#fcfaf4';
      context.fill();
      context.stroke();
      context.fillStyle = '#2c2842';
      context.fillText(`节点 ${i} 的标题`, x + 16, y + 25);
    }
  };
  const times = Array.from({ length: rounds }, () => {
    const start = performance.now();
    draw();
    return performance.now() - start;
  });
  return times.sort((a, b) => a - b)[rounds >> 1]!;
}
