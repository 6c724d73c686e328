/** Runs every step, whatever happens to the others, in their order. */
export function runAll(steps: Readonly<Record<string, () => void>>): void {
  for (const [name, step] of Object.entries(steps)) {
    try {
      step();
    } catch (error) {
      console.error(`Failed to ${name}.`, error);
    }
  }
}
