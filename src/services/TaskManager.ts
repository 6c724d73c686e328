import type { Clock } from '../platform/clock.ts';
import { minuteMs } from '../time/zones.ts';

/** Background work that knows by itself when it is due. */
export interface RepeatingTask {
  readonly name: string;
  /** Whoever answers true usually notes the time, and answers false until its next period has passed. */
  needsExecuted(): boolean;
  execute(): void | Promise<void>;
}

/** A start this close to the next full minute leaves the tasks to it. */
const closeToMinute = 10_000;

/** Asks every task at the start and at each full minute whether it is due, and runs those that are. */
export class TaskManager {
  /** While true, `start` does nothing: there is nobody to work for. */
  held = true;
  readonly #tasks = new Set<RepeatingTask>();
  #running = false;
  #disarm = () => {};

  constructor(private readonly clock: Clock) {}

  addTask(task: RepeatingTask): void {
    this.#tasks.add(task);
  }

  removeTask(task: RepeatingTask): void {
    this.#tasks.delete(task);
  }

  start(): void {
    if (this.#running || this.held) return;
    this.#running = true;
    this.#runDueTasks();
    if (this.#untilNextMinute() > closeToMinute) this.#runDueTasks();
    this.#arm();
  }

  stop(): void {
    this.#running = false;
    this.#disarm();
  }

  #arm(): void {
    this.#disarm();
    // A task may have stopped everything: signing out does.
    if (!this.#running) return;
    this.#disarm = this.clock.after(this.#untilNextMinute(), () => {
      this.#runDueTasks();
      this.#arm();
    });
  }

  #untilNextMinute(): number {
    return minuteMs - (this.clock.now() % minuteMs);
  }

  #runDueTasks(): void {
    for (const task of [...this.#tasks]) {
      const failed = (error: unknown) =>
        console.error(`Failed to execute a repeating task [${task.name}]`, error);
      try {
        if (task.needsExecuted()) Promise.resolve(task.execute()).catch(failed);
      } catch (error) {
        failed(error);
      }
    }
  }
}
