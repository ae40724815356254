/** Sparks and confetti for a recalled point, and a ring that grows around its card. All in world units. */
import { isMotionReduced } from '../../ui/motion.ts';
import { roundRectPath, strokeWith } from '../brush.ts';
import { CARD_RADIUS } from '../card/metrics.ts';
import { type Rect, type Size, toWorldPoint, type View } from '../geometry.ts';
import { activeCanvasTheme } from '../theme.ts';

export type CelebrationKind = 'hit' | 'finish';

interface Particle {
  x: number;
  y: number;
  /** Where it was one step ago: a spark is a streak from there. */
  px: number;
  py: number;
  vx: number;
  vy: number;
  rot: number;
  vrot: number;
  w: number;
  /**
   * Stays 0 for a spark, whose length comes from its last step.
   */
  h: number;
  /** −1 for a spark, else the index of its confetti colour. */
  tone: number;
  life: number;
  /**
   * In seconds, like life; the particle is dropped once life reaches it.
   */
  ttl: number;
  gravity: number;
  drag: number;
}

interface Ring {
  nodeId: string;
  /**
   * Taken from performance.now(), so tick() must be given times of the same clock.
   */
  started: number;
}

type Range = readonly [number, number];

interface Burst {
  sparks: number;
  sparkSpeed: Range;
  sparkTtl: Range;
  confetti: number;
  /**
   * Negative because y grows downwards on the canvas.
   */
  confettiRise: Range;
  confettiTtl: Range;
}

/** Seconds; a stalled page must not make the particles jump. */
const CELEBRATION_MAX_STEP = 0.05;
/**
 * When this is reached new particles are dropped and the old ones live on.
 */
const CELEBRATION_MAX_PARTICLES = 700;
const FLASH_RING_MS = 850;

const BURSTS: Record<CelebrationKind, Burst> = {
  hit: {
    sparks: 22,
    sparkSpeed: [220, 460],
    sparkTtl: [0.45, 0.8],
    confetti: 12,
    confettiRise: [-430, -180],
    confettiTtl: [1.2, 2],
  },
  finish: {
    sparks: 46,
    sparkSpeed: [300, 640],
    sparkTtl: [0.45, 1],
    confetti: 64,
    confettiRise: [-560, -240],
    confettiTtl: [1.6, 2.6],
  },
};

function randomBetween(a: number, b: number): number {
  return a + Math.random() * (b - a);
}

/**
 * Fills in what a spark needs; confetti overrides rot, vrot, h and tone. The previous position
 * equals the start, so there is no streak before the first step.
 */
function particleAt(x: number, y: number, vx: number, vy: number) {
  return { x, y, px: x, py: y, vx, vy, rot: 0, vrot: 0, h: 0, tone: -1, life: 0 };
}

/**
 * Callers add particles with celebrate() and rings with flash(), then call tick() and draw() for
 * each frame while something is left. Particles age by the capped steps, rings by the clock, so a
 * long stall can end a ring but ages a particle by only 0.05 s.
 */
export class CelebrationEffect {
  particles: Particle[] = [];
  rings: Ring[] = [];
  lastTick = 0;

  get busy(): boolean {
    return this.particles.length > 0 || this.rings.length > 0;
  }

  celebrate(rect: Rect, kind: CelebrationKind): void {
    // With reduced motion no particles appear, but flash() still adds its ring, which then fades
    // without growing.
    if (isMotionReduced()) return;
    const burst = BURSTS[kind];
    const cx = rect.x + rect.w / 2;
    const cy = rect.y + rect.h / 2;
    for (let i = 0; i < burst.sparks; i++) {
      // Evenly spread with a little jitter: 22 sparks are about 0.29 rad apart and each strays by
      // 0.06 at most, so neighbours never swap places.
      const angle = (2 * Math.PI * i) / burst.sparks + randomBetween(-0.06, 0.06);
      const speed = randomBetween(...burst.sparkSpeed);
      this.push({
        ...particleAt(cx, cy, Math.cos(angle) * speed, Math.sin(angle) * speed),
        w: randomBetween(1.3, 2.6),
        ttl: randomBetween(...burst.sparkTtl),
        gravity: 520,
        drag: 3.4,
      });
    }
    for (let i = 0; i < burst.confetti; i++) {
      // Confetti starts across the whole width but only the middle half of the height: ±75 and
      // ±17.5 around the centre of a 150 × 70 box.
      const x = cx + randomBetween(-rect.w / 2, rect.w / 2);
      const y = cy + randomBetween(-rect.h / 4, rect.h / 4);
      this.push({
        ...particleAt(x, y, randomBetween(-190, 190), randomBetween(...burst.confettiRise)),
        rot: randomBetween(0, 2 * Math.PI),
        vrot: randomBetween(-7, 7),
        w: randomBetween(5, 9),
        h: randomBetween(9, 15),
        tone: Math.floor(randomBetween(0, 4)),
        ttl: randomBetween(...burst.confettiTtl),
        gravity: 1450,
        drag: 0.9,
      });
    }
  }

  push(particle: Particle): void {
    if (this.particles.length < CELEBRATION_MAX_PARTICLES) this.particles.push(particle);
  }

  flash(nodeId: string): void {
    this.rings.push({ nodeId, started: performance.now() });
  }

  clear(): void {
    this.particles = [];
    this.rings = [];
    this.lastTick = 0;
  }

  /** Moves everything on to the given time; whether anything is left to show. */
  tick(now: number): boolean {
    // A gap of 16 ms gives 0.016, one of 2 s gives 0.05, and a time that runs backwards gives 0.
    // The first tick, measured from 0, is capped the same way.
    const dt = Math.min(CELEBRATION_MAX_STEP, Math.max(0, (now - this.lastTick) / 1000));
    this.lastTick = now;
    // A repeated time must not go on to the loop: it would set px and py to the current position
    // and wipe out the streaks.
    if (dt === 0 || !this.busy) return this.busy;
    for (const p of this.particles) {
      p.life += dt;
      // Exponential damping makes the loss of speed depend on the time passed, not on how many
      // steps it was cut into.
      p.vx *= Math.exp(-p.drag * dt);
      p.vy = p.vy * Math.exp(-p.drag * dt) + p.gravity * dt;
      // Must be stored before the move below, or the streak would have no length.
      p.px = p.x;
      p.py = p.y;
      p.x += p.vx * dt;
      p.y += p.vy * dt;
      p.rot += p.vrot * dt;
    }
    this.particles = this.particles.filter((p) => p.life < p.ttl);
    this.rings = this.rings.filter((ring) => ring.started > now - FLASH_RING_MS);
    return this.busy;
  }

  draw(context: CanvasRenderingContext2D, rectOf: (nodeId: string) => Rect | null): void {
    const now = performance.now();
    for (const ring of this.rings) {
      // Asked anew for each frame, so the ring follows a card that moves; without a rectangle it
      // is skipped but still ages.
      const rect = rectOf(ring.nodeId);
      if (rect) drawRing(context, rect, Math.min(1, (now - ring.started) / FLASH_RING_MS));
    }
    for (const particle of this.particles) drawParticle(context, particle);
  }
}

/** A burst has the same size on screen at every zoom: in the middle, 38 % down the view. */
export function burstRect(view: View, size: Size): Rect {
  // The point is fixed on screen and converted to the world, and dividing the size by the zoom
  // cancels the scaling when drawn.
  const centre = toWorldPoint(size.w / 2, size.h * 0.38, view);
  const w = 150 / view.zoom;
  const h = 70 / view.zoom;
  return { x: centre.x - w / 2, y: centre.y - h / 2, w, h };
}

function drawRing(context: CanvasRenderingContext2D, rect: Rect, progress: number): void {
  const color = activeCanvasTheme().flashRing;
  // Grows from 6 to 32 units outside the card.
  const reach = 6 + (isMotionReduced() ? 0 : 26 * progress);
  // Fades slowly at first: still 0.75 halfway, 0 at the end.
  const opacity = 1 - progress ** 2;
  context.save();
  context.globalAlpha = opacity;
  context.shadowColor = color;
  context.shadowBlur = 18 * opacity;
  const { x, y, w, h } = rect;
  // The corner radius grows with the reach, which keeps the ring parallel to a card with
  // CARD_RADIUS corners.
  roundRectPath(context, x - reach, y - reach, w + 2 * reach, h + 2 * reach, CARD_RADIUS + reach);
  strokeWith(context, color, 3);
  context.restore();
}

function drawParticle(context: CanvasRenderingContext2D, p: Particle): void {
  const theme = activeCanvasTheme();
  const left = 1 - p.life / p.ttl;
  context.save();
  // Opaque until 30 % of its life is left, then fading evenly: 0.5 at 15 %.
  context.globalAlpha = left > 0.3 ? 1 : Math.max(0, left / 0.3);
  if (p.tone < 0) {
    context.lineCap = 'round';
    context.beginPath();
    context.moveTo(p.px, p.py);
    context.lineTo(p.x, p.y);
    strokeWith(context, theme.spark, p.w);
  } else {
    // Moving the origin to the particle first makes it turn about its own centre.
    context.translate(p.x, p.y);
    context.rotate(p.rot);
    context.fillStyle = theme.confetti[p.tone] ?? theme.spark;
    // The height shrinks and grows with the rotation, which looks like a piece of paper tumbling.
    context.fillRect(-p.w / 2, -p.h / 2, p.w, p.h * Math.abs(Math.cos(1.6 * p.rot)));
  }
  context.restore();
}
