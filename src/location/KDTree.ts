import type { Coordinates } from './distance.ts';

const radians = Math.PI / 180;
/** So many places are dealt with at one go without a tap noticing. */
const sliceSize = 2000;

/**
 * Finds the nearest of many places in the time of a few comparisons. The places are points on a unit sphere,
 * each range of them is split at its median, by x, y and z in turn.
 */
export class KDTree {
  /** Places by number, arranged so that the middle of each range is the root of that range's tree. */
  private readonly order: Uint32Array;
  private points: Float64Array;

  private constructor(size: number) {
    this.order = new Uint32Array(size).map((_, index) => index);
    this.points = new Float64Array(size * 3);
  }

  /** Builds in slices: the caller decides what may happen between two of them. */
  static *build(places: readonly Coordinates[]): Generator<void, KDTree> {
    const tree = new KDTree(places.length);
    for (const [index, place] of places.entries()) {
      tree.points.set(pointOf(place), index * 3);
      if (index % sliceSize === 0) yield;
    }
    yield* tree.arrange(0, places.length, 0);

    // Neighbours in the tree lie side by side in memory: a search then misses the processor's cache less often.
    const { order, points } = tree;
    tree.points = new Float64Array(points.length);
    for (let index = 0; index < points.length; index++) {
      tree.points[index] = points[(order[Math.trunc(index / 3)] as number) * 3 + (index % 3)] as number;
    }
    return tree;
  }

  /** The number of the nearest place, or null without any. */
  nearest(position: Coordinates): number | null {
    const [x, y, z] = pointOf(position);
    const { points, order } = this;
    let best = -1;
    let bestDistance = Number.POSITIVE_INFINITY;

    // Of equally near places the one met first stays: first the near side, then the middle, then the far side.
    const search = (start: number, end: number, axis: number): void => {
      if (start === end) return;
      const middle = (start + end) >> 1;
      const dx = x - (points[middle * 3] as number);
      const dy = y - (points[middle * 3 + 1] as number);
      const dz = z - (points[middle * 3 + 2] as number);
      const offset = axis === 0 ? dx : axis === 1 ? dy : dz;
      const nextAxis = axis === 2 ? 0 : axis + 1;
      if (offset < 0) search(start, middle, nextAxis);
      else search(middle + 1, end, nextAxis);
      const distance = dx * dx + dy * dy + dz * dz;
      if (distance < bestDistance) {
        best = middle;
        bestDistance = distance;
      }
      if (offset * offset >= bestDistance) return;
      if (offset < 0) search(middle + 1, end, nextAxis);
      else search(start, middle, nextAxis);
    };
    search(0, order.length, 0);
    return order[best] ?? null;
  }

  private *arrange(start: number, end: number, depth: number): Generator<void> {
    if (end - start < 2) return;
    const middle = (start + end) >> 1;
    this.select(start, end - 1, middle, depth);
    if (end - start > sliceSize) yield;
    yield* this.arrange(start, middle, depth + 1);
    yield* this.arrange(middle + 1, end, depth + 1);
  }

  /** Puts the place that belongs at `middle` there, smaller ones before it, greater ones behind. */
  private select(first: number, last: number, middle: number, depth: number): void {
    const { order } = this;
    while (first < last) {
      const pivot = order[(first + last) >> 1] as number;
      let low = first;
      let high = last;
      while (low <= high) {
        while (this.compare(order[low] as number, pivot, depth) < 0) low++;
        while (this.compare(pivot, order[high] as number, depth) < 0) high--;
        if (low > high) break;
        const swapped = order[low] as number;
        order[low++] = order[high] as number;
        order[high--] = swapped;
      }
      if (middle <= high) last = high;
      else if (middle >= low) first = low;
      else return;
    }
  }

  /** Places equal on this level's axis keep the order of the levels above, and at last that of the list. */
  private compare(a: number, b: number, depth: number): number {
    for (let level = depth; level >= 0 && level > depth - 3; level--) {
      const axis = level % 3;
      const difference = (this.points[a * 3 + axis] as number) - (this.points[b * 3 + axis] as number);
      if (difference !== 0) return difference;
    }
    return a - b;
  }
}

function pointOf({ latitude, longitude }: Coordinates): [x: number, y: number, z: number] {
  const parallel = Math.cos(latitude * radians);
  return [
    parallel * Math.cos(longitude * radians),
    parallel * Math.sin(longitude * radians),
    Math.sin(latitude * radians),
  ];
}
