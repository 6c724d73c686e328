/*
 * Starts the server: listen takes the port first and only then runs the callback that opens the
 * database and builds what answers requests. A second process on the same address therefore fails
 * before it touches the data. With --seed the callback also fills the database and prints the
 * sign-ins before any request is answered.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { AppFiles } from './AppFiles.ts';
import { randomPassword } from './Credentials.ts';
import { openDatabase } from './Database.ts';
import { listen } from './listen.ts';
import { OperatorServer } from './OperatorServer.ts';
import { demoDrivers, seed } from './seed.ts';

// Settings, all from the environment.
const { PORT = '8080', HOST = '127.0.0.1', ALLOWED_ORIGINS = '', DEMO_PASSWORD } = process.env;
/** Each port has its own, so that no two servers ever open the same file. */
const folder = process.env.DATA_FOLDER ?? join('.data', PORT);

/** One that was made up is kept, or nobody could sign in after the next start. */
function demoPassword(): string {
  // An empty DEMO_PASSWORD counts as unset. One that is set wins over the file and is not written
  // to it.
  if (DEMO_PASSWORD) return DEMO_PASSWORD;
  const file = join(folder, 'demo-password.txt');
  if (!existsSync(file)) {
    mkdirSync(folder, { recursive: true });
    writeFileSync(file, randomPassword(), { mode: 0o600 });
  }
  return readFileSync(file, 'utf8').trim();
}

try {
  await listen(Number(PORT), HOST, () => {
    const server = new OperatorServer(openDatabase(join(folder, 'server.sqlite')), {
      appFiles: new AppFiles(fileURLToPath(new URL('../app', import.meta.url))),
      allowedOrigins: ALLOWED_ORIGINS.split(',').filter(Boolean),
    });
    console.log(`Kovrelin is ready at http://${HOST === '127.0.0.1' ? 'localhost' : HOST}:${PORT}`);
    if (process.argv.includes('--seed')) {
      const password = demoPassword();
      seed(server, password);
      for (const { email } of demoDrivers) {
        // On a filled server seed changes nothing, so a driver may still have another password;
        // only one that works is printed.
        const isValid = server.services.credentials.check(email, password);
        console.log(`  ${email}  password: ${isValid ? password : 'as it was set before'}`);
      }
    }
    return (request) => server.answer(request);
  });
} catch (error) {
  // Only a taken port gets the short message; other failures, also those thrown while the callback
  // runs, keep their stack trace.
  if ((error as NodeJS.ErrnoException).code !== 'EADDRINUSE') throw error;
  console.error(`Port ${PORT} is taken. Set PORT to another one.`);
  process.exitCode = 1;
}
