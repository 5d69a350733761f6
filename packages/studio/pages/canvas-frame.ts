// What every frame of the canvas has before a document of the studio runs in it.
import './endless-loops.ts'
import './memory-storage.ts'
